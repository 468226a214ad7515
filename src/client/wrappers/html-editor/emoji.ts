/** Shows the codes of emoji, a name between two colons, as pictures. */

export const emojiSettings = {
  /** The folder of their pictures, "name.png"; without one they are drawn from the letters of the device. */
  folder: '',
};

const letters: Readonly<Record<string, string>> = {
  smile: '😄',
  smiley: '😃',
  grinning: '😀',
  blush: '😊',
  wink: '😉',
  joy: '😂',
  laughing: '😆',
  heart_eyes: '😍',
  kissing_heart: '😘',
  sunglasses: '😎',
  thinking: '🤔',
  neutral_face: '😐',
  disappointed: '😞',
  cry: '😢',
  sob: '😭',
  angry: '😠',
  scream: '😱',
  sweat_smile: '😅',
  sleeping: '😴',
  heart: '❤️',
  broken_heart: '💔',
  thumbsup: '👍',
  thumbsdown: '👎',
  '+1': '👍',
  '-1': '👎',
  clap: '👏',
  ok_hand: '👌',
  wave: '👋',
  muscle: '💪',
  pray: '🙏',
  fire: '🔥',
  star: '⭐',
  sunny: '☀️',
  cloud: '☁️',
  umbrella: '☔',
  snowflake: '❄️',
  mountain: '⛰️',
  bike: '🚲',
  mountain_bicyclist: '🚵',
  bicyclist: '🚴',
  trophy: '🏆',
  checkered_flag: '🏁',
  tada: '🎉',
  pizza: '🍕',
  beer: '🍺',
  beers: '🍻',
  wine_glass: '🍷',
  coffee: '☕',
  warning: '⚠️',
  white_check_mark: '✅',
  x: '❌',
  camera: '📷',
};

const code = /:([\w+-]+):/g;
const untouched = 'textarea, input, select, script, style, svg, code, pre';
const drawn = new Map<string, string>();

function pictureOf(name: string): string {
  const { folder } = emojiSettings;
  if (folder) return `${folder}/${encodeURIComponent(name)}.png`;
  let picture = drawn.get(name);
  if (!picture) {
    const canvas = document.createElement('canvas');
    Object.assign(canvas, { width: 48, height: 48 });
    const pen = canvas.getContext('2d')!;
    Object.assign(pen, { font: '40px sans-serif', textAlign: 'center', textBaseline: 'middle' });
    pen.fillText(letters[name]!, 24, 27);
    picture = canvas.toDataURL();
    drawn.set(name, picture);
  }
  return picture;
}

/** Replaces the codes in the texts below a node. A caret behind one stays behind its picture. */
export function showEmoji(root: Node): void {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const found: [Text, RegExpMatchArray[]][] = [];
  while (walker.nextNode()) {
    const text = walker.currentNode as Text;
    if (!text.data.includes(':') || text.parentElement?.closest(untouched)) continue;
    const matches = [...text.data.matchAll(code)].filter(([, name]) => Object.hasOwn(letters, name!));
    if (matches.length) found.push([text, matches]);
  }
  for (const [text, matches] of found) {
    for (const { 0: whole, 1: name, index } of matches.toReversed()) {
      const written = text.splitText(index!);
      written.splitText(whole.length);
      const image = document.createElement('img');
      Object.assign(image, { className: 'emoji', alt: whole, title: whole, src: pictureOf(name!) });
      written.before(image);
      written.remove();
    }
  }
}
