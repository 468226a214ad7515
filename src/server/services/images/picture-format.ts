/** The formats of pictures, by the image tool's names. Drawings and their scripts are none: they can name other files. */

/** What a picture begins with, as one character a byte. */
const beginnings: [format: string, beginning: RegExp][] = [
  ['jpeg', /^\xFF\xD8\xFF/],
  ['png', /^\x89PNG\r\n/],
  ['gif', /^GIF8[79]a/],
  ['webp', /^RIFF[^]{4}WEBP/],
  ['tiff', /^(II\*\0|MM\0\*)/],
  ['bmp', /^BM/],
  ['heic', /^[^]{4}ftyp(heic|heix|mif1|msf1)/],
  ['avif', /^[^]{4}ftypavif/],
];

/** So many bytes tell the format. */
export const tellingBytes = 12;

export const formatOf = (bytes: Uint8Array): string | undefined => {
  const text = String.fromCharCode(...bytes.subarray(0, tellingBytes));
  return beginnings.find(([, beginning]) => beginning.test(text))?.[0];
};

const endings: Record<string, string> = {
  jpg: 'jpeg',
  jpeg: 'jpeg',
  png: 'png',
  gif: 'gif',
  webp: 'webp',
  tif: 'tiff',
  tiff: 'tiff',
  bmp: 'bmp',
  ico: 'ico',
};

/** The format that a file's name asks for. */
export const formatOfName = (name: string): string | undefined =>
  endings[name.slice(name.lastIndexOf('.') + 1).toLowerCase()];
