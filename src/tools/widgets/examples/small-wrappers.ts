/*
 * Defines three example pages for small wrapped widgets: codes and switches, sliders and progress,
 * and a signature pad. They share helpers that build rows, buttons and commands. A click on a
 * button is answered with the commands listed under that button's id, and those commands reach the
 * widgets through the ids set in the same example.
 */
import { wrapperRequirements } from '../../../shared/widgets/wrappers/requirements.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import type { Example } from '../example.ts';
import { ionPage, type Part } from './screen-of.ts';

/**
 * Taken apart by widget so that an example asks only for the requirements of the widgets it shows.
 */
const { IndexScrollbar, NoUiSlider, ProgressBar, QRCode, RedSpan, SignaturePad, Switch } =
  wrapperRequirements;

/**
 * Changes properties of a widget that is already on the page; cnt holds only the properties to
 * change.
 */
const update = (obj: string, cnt: object): UiCommand => ({ obj, id: 'updateElement', cnt });
/**
 * Calls a method of a widget by name. For example, ask('line', 'set', 0.1) gives obj 'line', id
 * 'set' and the params [0.1]; without further arguments the params are an empty array.
 */
const ask = (obj: string, id: string, ...params: unknown[]): UiCommand => ({ obj, id, cnt: { params } });
/**
 * The id doubles as the key in an example's answers, because the page looks up a click by the id
 * of its sender alone.
 */
const button = (id: string, label: string): Part => ({ c: 'IonButton', id, label, events: ['onClick'] });
/**
 * Takes any number of parts, so several widgets can share one container and its margin.
 */
const row = (...children: Part[]): Part => ({ c: 'Container', style: { margin: '24px 16px' }, children });
const circle = { c: 'ProgressBar', style: { width: '100px', margin: 'auto' }, strokeWidth: 6 };

/**
 * Has no answers: the events of these widgets are only listed by the page, and nothing on the
 * screen changes in return.
 */
export const codes: Example = {
  requirements: { ...IndexScrollbar, ...QRCode, ...RedSpan, ...Switch },
  elements: [
    ionPage(
      'Codes and switches',
      [],
      [
        row({ c: 'QRCode', text: 'https://example.org', width: 160, height: 160, colorDark: 'navy' }),
        row(
          { c: 'Switch', checked: true, events: ['onChange'] },
          { c: 'Switch', options: { size: 'small', color: 'tomato' }, events: ['onChange'] },
          { c: 'Switch', options: { size: 'large' }, disabled: true },
          { c: 'RedSpan', innerText: 'It loads' },
        ),
        row({
          c: 'IndexScrollbar',
          list: '#',
          minValue: 'A',
          maxValue: 'Z',
          value: 'C',
          listStyle: 'padding: 4px',
          valueStyle: 'color: white; background: tomato',
          events: ['onChange', 'onInput'],
        }),
      ],
    ),
  ],
};

/**
 * The two progress widgets are driven in different ways. 'More' updates the value of both, whereas
 * 'Less' updates the circle but calls set on the line. 'Stop' concerns the line alone, whose
 * duration of 3000 leaves time to press it during a movement.
 */
export const sliders: Example = {
  requirements: { ...NoUiSlider, ...ProgressBar },
  elements: [
    ionPage(
      'Sliders and progress',
      [],
      [
        row({
          c: 'NoUiSlider',
          options: { start: [20, 60], connect: true, range: { min: 0, max: 100 }, tooltips: true },
          style: { marginTop: '48px' },
          events: ['onUpdate', 'onChange'],
        }),
        row({
          ...circle,
          id: 'circle',
          type: 'Circle',
          textValue: '@%',
          fromColor: '#ff0000',
          toColor: '#00aa00',
        }),
        row({ c: 'ProgressBar', id: 'line', color: '#e5550c', duration: 3000, value: 0.3, strokeWidth: 2 }),
        row(button('more', 'More'), button('stop', 'Stop'), button('less', 'Less')),
      ],
    ),
  ],
  answers: {
    more: [update('circle', { value: 0.8 }), update('line', { value: 1 })],
    stop: [ask('line', 'stop')],
    less: [update('circle', { value: 0.1 }), ask('line', 'set', 0.1)],
  },
};

/**
 * Only one wrapper is shown, so its requirements are passed as they are instead of being merged.
 * 'Ask' sends two calls in order, each with 'an id' as its last parameter.
 */
export const signature: Example = {
  requirements: SignaturePad,
  elements: [
    ionPage(
      'Signature',
      [],
      [
        row({
          c: 'SignaturePad',
          id: 'pad',
          backgroundColor: 'white',
          style: { border: '1px solid #ccc', width: '100%', height: '200px' },
          events: ['onBegin', 'onEnd'],
        }),
        row(button('blue', 'Blue'), button('ask', 'Ask'), button('clear', 'Clear')),
      ],
    ),
  ],
  answers: {
    blue: [update('pad', { penColor: 'blue' })],
    ask: [ask('pad', 'isEmpty', 'an id'), ask('pad', 'toDataUrl', 'svg', 'an id')],
    clear: [ask('pad', 'clear')],
  },
};
