/**
 * What can be set on a picture, by the arguments that it takes. The image tool's operation of the same name gets them as
 * they are.
 */
const operations = {
  '': 'adjoin average backdrop clip coalesce createDirectories deconstruct flatten matte monitor mosaic name noop normalize ping progress remote render screen sharedMemory stereo usePixmap windowGroup strip noProfile flip flop minify despeckle monochrome enhance equalize trim sepia autoOrient',
  type: 'channel colorMap compress encoding endian intent list preview units visual interlace type gravity',
  color: 'borderColor box foreground highlightColor matteColor opaque pen silent transform transparent fill',
  value:
    'define delay display mode pointSize scene snaps treeDepth filter quality bitdepth colors colorspace',
  radius: 'edge emboss median noise paint',
  factor: 'magnify charcoal implode solarize',
  text: 'authenticate log view',
  name: 'textFont',
  matrix: 'affine recolor',
  method: 'dispose virtualPixel',
  geometry: 'iconGeometry sample',
  seconds: 'pause update',
  amount: 'cycle spread',
  operator: 'compose',
  kernel: 'convolve',
  percent: 'dissolve',
  style: 'highlightStyle',
  iterations: 'loop',
  limit: 'maximumError',
  command: 'process',
  offset: 'stegano',
  id: 'window',
  format: 'setFormat',
  disable: 'antialias',
  mult: 'contrast',
  on: 'dither',
  grayscale: 'negative',
  degrees: 'swirl',
  width: 'strokeWidth',
  size: 'fontSize',
  args: 'draw',
  'x y': 'bluePrimary greenPrimary redPrimary whitePoint roll drawPoint',
  'radius sigma': 'gaussian shadow blur sharpen',
  'w h': 'density resample raise lower',
  'width height': 'border',
  'horizontalScale verticalScale': 'displace',
  'distance percent': 'fuzz',
  'channelType NxN': 'orderedDither',
  'channelType LOWxHIGH': 'randomThreshold',
  'horizontalFactor verticalFactor': 'samplingFactor',
  'start end': 'scenes',
  'clusterThreshold smoothingThreshold': 'segment',
  'azimuth elevation': 'shade',
  'xDegrees yDegrees': 'shear',
  'value percent': 'threshold',
  'brightness saturation': 'watermark',
  'amplitude wavelength': 'wave',
  'color deg': 'rotate',
  'type val': 'limit',
  'color width': 'stroke',
  'w h options': 'resize scale extent',
  'r g b': 'colorize gamma',
  'width height arg': 'geometry page',
  'radius sigma angle': 'motionBlur',
  'width height percent': 'shave',
  'width height offset': 'rawSize',
  'b s h': 'modulate',
  'red green blue opacity': 'blackThreshold whiteThreshold',
  'w h x y': 'chop region',
  'x0 y0 x1 y1': 'drawLine drawCircle',
  'width height outerBevelWidth innerBevelWidth': 'frame',
  'width height offset percent': 'lat',
  'blackPoint gamma whitePoint percent': 'level',
  'channel operator rvalue percent': 'operator',
  'radius sigma amount threshold': 'unsharp',
  'prop x y method': 'setDraw',
  'width height xoff yoff arg': 'repage',
  'w h x y percent': 'crop',
  'x0 y0 x1 y1 wc hc': 'drawRectangle',
  'x0 y0 x1 y1 a0 a1': 'drawArc',
  'x0 y0 rx ry a0 a1': 'drawEllipse',
} as const;

type Words<Text extends string> = Text extends `${infer Word} ${infer Rest}` ? Word | Words<Rest> : Text;
type Argument = string | number | boolean | object | undefined;

export type PictureOperations = {
  [Name in Words<(typeof operations)[keyof typeof operations]>]: (...args: Argument[]) => void;
};

/** How many arguments each operation takes. */
export const argumentCounts = new Map(
  Object.entries(operations).flatMap(([args, names]) =>
    names.split(' ').map((name) => [name, args ? args.split(' ').length : 0] as const),
  ),
);
