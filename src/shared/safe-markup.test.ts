import { expect, test } from 'vitest';
import { safeMarkup } from './safe-markup.ts';

test.each([
  ['a <b>bold</b> ride & 3 < 4', 'a <b>bold</b> ride & 3 &lt; 4'],
  [
    '<P Class=x onclick="run()" title=\'say "hi"\'>a</P><br/>',
    '<p class="x" title="say &quot;hi&quot;">a</p><br>',
  ],
  [
    '<a href="https://club.test/?a=1&amp;b=2">x</a>',
    '<a href="https://club.test/?a=1&amp;b=2" rel="noopener">x</a>',
  ],
  ['<img src="resources/bike.png" onerror=run()>', '<img src="resources/bike.png">'],
  ['<img src=data:image/svg+xml;base64,PHN2Zz4=>', '<img>'],
  ['<a href="javascript:run()">x</a>', '<a rel="noopener">x</a>'],
  ['<a href="javascript&colon;run()">x</a>', '<a rel="noopener">x</a>'],
  ['<script>run()</script >a<style>b{}</style>', 'a'],
  ['<scr<!-- <b> -->ipt>run()', '&lt;script&gt;run()'],
  ['<scr<script>a<b</script>ipt>run()', '&lt;script&gt;run()'],
  ['a<!-- <b>', 'a'],
  ['<form><input value=1>a</form>', 'a'],
  ['<img src=x onerror=run() ', '&lt;img src=x onerror=run() '],
  ['<b title="a>b" <i>c', '&lt;b title="a&gt;b" <i>c'],
  ['<svg/onload=run()>', '&lt;svg/onload=run()&gt;'],
])('%s', (markup, safe) => {
  expect(safeMarkup(markup)).toBe(safe);
  expect(safeMarkup(safe)).toBe(safe);
});
