import moment, { type Moment } from 'moment';
import type { Element } from '../../runtime/element/element.ts';
import { openOverlay, type Overlay } from '../field/overlay.ts';
import { make } from '../../ui/make.ts';
import { registerClickListener } from '../press.ts';
import { choose, turn, type DateParts } from './bounds.ts';
import { columnsOf, widthsOf, type Column, type DateWords, type PartName } from './columns.ts';
import { WheelView } from './wheel-view.ts';

/** The wheels on which a date is chosen. */

/** What the field says of the choice. */
export interface Wanted {
  value?: Moment | undefined;
  min?: Moment | undefined;
  max?: Moment | undefined;
  /** Minutes from one choice to the next. */
  step: number;
}

export interface PickerOptions extends Wanted {
  format: string | undefined;
  cancelText: string;
  doneText: string;
  done(value: Moment): void;
}

const partsOf = (date: Moment): DateParts => date.toArray().slice(0, 6) as DateParts;

function words(): DateWords {
  const language = moment.localeData();
  return {
    months: language.months(),
    monthsShort: language.monthsShort(),
    longFormat: (token) => (/^L/.test(token) ? language.longDateFormat(token as 'L') : undefined),
  };
}

/** The date from which the wheels start, and the bounds. What the field does not say holds for this one opening. */
export function startOf({ value, min, max, step }: Wanted): { value: Moment; min: Moment; max: Moment } {
  // No option stands for minutes between two steps; each hour begins with one.
  const first = min?.clone().minute(Math.min(Math.ceil(min.minute() / step) * step, 60));
  let start = value ?? moment();
  if (max && start.isAfter(max)) start = max;
  if (first && start.isBefore(first)) start = first;
  return {
    value: start,
    min: first ?? start.clone().subtract(100, 'years').startOf('year'),
    max: max ?? start.clone().endOf('year'),
  };
}

const usualFormat = 'L HH:mm';

/** What the wheel of a part is called in the device's language. */
function nameOf(part: PartName): string {
  const field = part === 'ampm' ? 'dayPeriod' : part;
  try {
    return new Intl.DisplayNames(moment.locale(), { type: 'dateTimeField' }).of(field) ?? part;
  } catch {
    return part; // older web views know the names of languages only
  }
}

export function openPicker(field: Element, options: PickerOptions): Overlay {
  const { value, min, max } = startOf(options);
  const bounds = [partsOf(min), partsOf(max)] as const;
  const choices = { firstYear: min.year(), lastYear: max.year(), step: options.step, words: words() };
  const asked = columnsOf(options.format ?? '', choices);
  const columns = asked.length ? asked : columnsOf(usualFormat, choices);
  let parts = partsOf(value);
  if (!options.value) clearTime(parts, columns);

  const widths = widthsOf(columns);
  const wheels = columns.map(
    (column, at) =>
      new WheelView({
        name: nameOf(column.name),
        texts: column.options.map(({ text }) => text),
        minWidth: `max(${widths[at]}px, ${widths[at]! / 10}ch)`, // phones may enlarge the letters
        onChange() {
          parts = turn(column, wheels[at]!.position, parts);
          show(150);
        },
      }),
  );
  function show(duration: number): void {
    const choice = choose(columns, parts, ...bounds);
    parts = choice.parts;
    for (const [at, { position, allowed }] of choice.wheels.entries()) {
      wheels[at]!.show(position, allowed, duration);
    }
  }
  const close = (immediate?: boolean): void => {
    for (const wheel of wheels) wheel.stop();
    overlay.close(immediate);
  };
  const done = (): void => {
    if (!overlay.isOpen()) return; // it has been answered, and is on its way out
    // A wheel that still turns counts as it stands.
    const chosen = columns.reduce((date, column, at) => turn(column, wheels[at]!.position, date), parts);
    options.done(moment(choose(columns, chosen, ...bounds).parts));
    close();
  };
  const overlay = openOverlay(field, {
    kind: 'date',
    sheetClasses: 'dimmed',
    margin: 15,
    content: [
      make(
        'div',
        'picker-toolbar',
        make(
          'div',
          'picker-toolbar-button picker-toolbar-cancel',
          drawButton(options.cancelText, () => close()),
        ),
        make('div', 'picker-toolbar-button', drawButton(options.doneText, done)),
      ),
      make(
        'div',
        'picker-columns',
        make('div', 'picker-above-highlight'),
        ...wheels.map(({ node }) => node),
        make('div', 'picker-below-highlight'),
      ),
    ],
    dismiss: () => close(true),
  });
  overlay.root.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.target instanceof HTMLButtonElement) return;
    event.preventDefault();
    done();
  });
  show(0);
  return overlay;
}

/** Of the present moment, a date takes no time, and an hour no minutes. */
function clearTime(parts: DateParts, columns: Column[]): void {
  const names = new Set(columns.map(({ name }) => name));
  if (!names.has('hour')) parts[3] = 0;
  if (!names.has('minute')) parts[4] = 0;
  if (!names.has('second')) parts[5] = 0;
}

function drawButton(text: string, press: () => void): HTMLElement {
  const classes = 'picker-button disable-hover button button-clear';
  const button = make('button', classes, make('span', 'button-inner', text));
  button.type = 'button';
  registerClickListener({ id: 'popup', myClick: press }, button);
  return button;
}
