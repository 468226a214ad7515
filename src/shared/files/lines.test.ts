import { expect, test } from 'vitest';
import { LineSplitter } from './lines.ts';
import { encodeText } from './text.ts';

test.each(['utf-8', 'ucs2'])('lines are the same wherever the pieces of %s text end', (encoding) => {
  const text = 'è 🚵\n\n\u0a0a\r\nlast';
  const bytes = encodeText(text, encoding);
  for (let size = 1; size <= bytes.length; size++) {
    const splitter = new LineSplitter(encoding);
    const lines: (string | undefined)[] = [];
    for (let at = 0; at < bytes.length; at += size)
      lines.push(...splitter.add(bytes.subarray(at, at + size)));
    expect([...lines, splitter.rest()]).toEqual(text.split('\n'));
  }
});
