/** The small classes with which screens place and dress their elements: a line each, with its steps, sides and widths. */

const rule = (selector: string, declarations: string): string => `.${selector}{${declarations}}`;
const important = (property: string, value: string): string => `${property}:${value} !important`;

/** px from which the variants with these letters hold. */
const breakpoints = { sm: 576, md: 768, lg: 992, xl: 1200 };
const sides = ['top', 'right', 'bottom', 'left'];

type Values = Readonly<Record<string, string>>;
const same = (...names: string[]): Values => Object.fromEntries(names.map((name) => [name, name]));

/** Classes with a variant for each breakpoint: `d-flex`, and `d-md-flex` for wide screens. */
const responsive: readonly (readonly [prefix: string, property: string, values: Values])[] = [
  [
    'd',
    'display',
    same(
      'none',
      'inline',
      'inline-block',
      'block',
      'table',
      'table-row',
      'table-cell',
      'flex',
      'inline-flex',
    ),
  ],
  ['flex', 'flex-direction', same('row', 'column', 'row-reverse', 'column-reverse')],
  ['flex', 'flex-wrap', same('wrap', 'nowrap', 'wrap-reverse')],
  [
    'justify-content',
    'justify-content',
    {
      start: 'flex-start',
      end: 'flex-end',
      center: 'center',
      between: 'space-between',
      around: 'space-around',
    },
  ],
  [
    'align-items',
    'align-items',
    { start: 'flex-start', end: 'flex-end', ...same('center', 'baseline', 'stretch') },
  ],
  [
    'align-content',
    'align-content',
    {
      start: 'flex-start',
      end: 'flex-end',
      center: 'center',
      between: 'space-between',
      around: 'space-around',
      stretch: 'stretch',
    },
  ],
  [
    'align-self',
    'align-self',
    { start: 'flex-start', end: 'flex-end', ...same('auto', 'center', 'baseline', 'stretch') },
  ],
  ['float', 'float', same('left', 'right', 'none')],
];

const group = (infix: string): string =>
  responsive
    .flatMap(([prefix, property, values]) =>
      Object.entries(values).map(([name, value]) =>
        rule(`${prefix}${infix}-${name}`, important(property, value)),
      ),
    )
    .join('');

const steps = [...Array.from({ length: 13 }, (_, at) => at * 5), 70, 80, 90, 100];
const margin = (side: string, step: number): string =>
  rule(
    `margin-${side}-${step}`,
    (step ? `margin-${side}:${step}px` : important(`margin-${side}`, '0')) +
      (step <= 60 || step === 100 ? ';clear:both' : ''),
  );

const eachSide = (name: string, declarations: (side: string) => string): string =>
  sides.map((side) => rule(`${name}-${side}`, declarations(side))).join('');

const corners: Values = {
  top: 'border-top-left-radius:0.25rem;border-top-right-radius:0.25rem',
  right: 'border-top-right-radius:0.25rem;border-bottom-right-radius:0.25rem',
  bottom: 'border-bottom-right-radius:0.25rem;border-bottom-left-radius:0.25rem',
  left: 'border-top-left-radius:0.25rem;border-bottom-left-radius:0.25rem',
};

const hidden =
  'position:absolute;width:1px;height:1px;padding:0;overflow:hidden;clip:rect(0,0,0,0);white-space:nowrap;border:0';

export const utilities = [
  // Room around and inside
  ...['bottom', 'top'].flatMap((side) => steps.map((step) => margin(side, step))),
  rule('margin-auto', 'margin:0 auto'),
  rule('margin-0', important('margin', '0')),
  rule('padding', 'padding:16px'),
  eachSide('padding', (side) => `padding-${side}:16px`),
  rule('padding-horizontal', 'padding-left:16px;padding-right:16px'),
  rule('padding-vertical', 'padding-top:16px;padding-bottom:16px'),
  // Background
  rule('bg-size-cover', 'background-size:cover'),
  rule('bg-size-contain', 'background-size:contain'),
  rule('bg-pos-center', 'background-position:center'),
  // Border
  rule('not-rounded', 'border-radius:0'),
  '.border-none,.border-none .item-inner{border:none !important}',
  rule('border-top-transparent', 'border-top-color:transparent'),
  rule('border-0', important('border', '0')),
  sides.map((side) => rule(`border-${side}-0`, important(`border-${side}`, '0'))).join(''),
  rule('rounded', important('border-radius', '0.25rem')),
  eachSide('rounded', (side) => corners[side]!),
  rule('rounded-circle', important('border-radius', '50%')),
  rule('rounded-0', important('border-radius', '0')),
  // Text
  ...[300, 400, 600, 700].map((weight) => rule(`font-weight-${weight}`, `font-weight:${weight}`)),
  rule('font-bold', 'font-weight:700'),
  rule('font-small', 'font-size:1.2rem'),
  rule('font-large', 'font-size:1.8rem'),
  rule('font-xlarge', 'font-size:30px'),
  rule('text-center', 'text-align:center'),
  rule('text-right', 'text-align:right'),
  rule('text-transform-none', 'text-transform:none'),
  rule('line-through', 'text-decoration:line-through'),
  rule(
    'text-nowrap',
    ['white-space:nowrap', important('overflow', 'hidden'), important('text-overflow', 'ellipsis')].join(';'),
  ),
  // Of a text with several lines only the first one shows.
  rule(
    'text-nowrap:has(br)',
    'display:-webkit-box;-webkit-box-orient:vertical;-webkit-line-clamp:1;white-space:normal',
  ),
  ...['baseline', 'top', 'middle', 'bottom', 'text-bottom', 'text-top'].map((place) =>
    rule(`align-${place}`, important('vertical-align', place)),
  ),
  '.clearfix::after{display:block;clear:both;content:""}',
  // Layout
  group(''),
  ...Object.entries(breakpoints).map(
    ([name, width]) => `@media (min-width:${width}px){${group(`-${name}`)}}`,
  ),
  '.d-print-block,.d-print-inline,.d-print-inline-block{display:none !important}',
  '@media print{',
  ...['block', 'inline', 'inline-block', 'none'].map((value) =>
    rule(`d-print-${value}`, important('display', value)),
  ),
  '}',
  ...['static', 'relative', 'absolute', 'fixed', 'sticky'].map((value) =>
    rule(`position-${value}`, important('position', value)),
  ),
  rule('fixed-top', 'position:fixed;top:0;right:0;left:0;z-index:1030'),
  rule('fixed-bottom', 'position:fixed;right:0;bottom:0;left:0;z-index:1030'),
  rule('sticky-top', 'position:sticky;top:0;z-index:1020'),
  // Embedded media keep their proportions
  rule('embed-responsive', 'position:relative;display:block;width:100%;padding:0;overflow:hidden'),
  '.embed-responsive::before{display:block;content:""}',
  '.embed-responsive .embed-responsive-item,.embed-responsive iframe,.embed-responsive video{position:absolute;top:0;left:0;width:100%;height:100%;border:0}',
  ...[
    [21, 9],
    [16, 9],
    [4, 3],
    [1, 1],
  ].map(
    ([width, height]) =>
      `.embed-responsive-${width}by${height}::before{padding-top:${(100 * height!) / width!}%}`,
  ),
  // For screen readers
  rule('sr-only', hidden),
  `.sr-only-focusable:not(:focus){${hidden}}`,
].join('\n');
