/*
 * Declares one page for each kind of entry widget: files, rich text, colour and time, payment and
 * chat. The requirements are picked out of a shared table, and each example carries just those of
 * the widgets it shows. Where a page has buttons, their ids are the keys of `answers`, whose
 * commands go to the widget with the id given in `obj`. The amount of the payment button counts
 * cents: 1000 for the 10 € on its label.
 */
import { wrapperRequirements } from '../../../shared/widgets/wrappers/requirements.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import type { Example } from '../example.ts';
import { ionPage, type Part } from './screen-of.ts';

/** Widgets over libraries in which the user enters something. */

const { ChatView, ClockPicker, ColorPicker, DropZone, HtmlEditor, StripeButton } = wrapperRequirements;

/**
 * Sends just the properties to change; `ask` is for calling a function of the widget instead.
 */
const update = (obj: string, cnt: object): UiCommand => ({ obj, id: 'updateElement', cnt });
/**
 * The arguments after the function name travel as a list, in the order given. A call without any
 * sends an empty list.
 */
const ask = (obj: string, id: string, ...params: unknown[]): UiCommand => ({ obj, id, cnt: { params } });
const button = (id: string, label: string): Part => ({ c: 'IonButton', id, label, events: ['onClick'] });
/**
 * Takes any number of parts, so it frames a lone widget as well as a group of buttons.
 */
const row = (...children: Part[]): Part => ({ c: 'Container', style: { margin: '16px' }, children });

/**
 * Files passes an id of its own as the argument, and Remove all passes true. Both address the
 * widget as zone, so that id has to stay in step.
 */
export const dropZone: Example = {
  requirements: DropZone,
  elements: [
    ionPage(
      'Drop zone',
      [],
      [
        row({
          c: 'DropZone',
          id: 'zone',
          defaultMessage: 'Drop your photos here',
          addRemoveLinks: true,
          acceptedFiles: 'image/*',
          events: ['onAddFile', 'onRemoveFile', 'onSuccess', 'onError', 'onFileClick'],
        }),
        row(button('files', 'Files'), button('none', 'Remove all')),
      ],
    ),
  ],
  answers: { files: [ask('zone', 'getFiles', 'an id')], none: [ask('zone', 'removeAllFiles', true)] },
};

/**
 * The first two buttons change the set of buttons in the toolbar through a property. The other two
 * call functions: one puts markup in place of the selection, the other switches the mode.
 */
export const htmlEditor: Example = {
  requirements: HtmlEditor,
  elements: [
    ionPage(
      'Editor',
      [],
      [
        row({
          c: 'HtmlEditor',
          id: 'editor',
          value: '<p>A ride <b>with everybody</b> :bike:</p>',
          events: ['onChange'],
        }),
        row(
          button('few', 'Few buttons'),
          button('all', 'All'),
          button('replace', 'Replace'),
          button('source', 'Source'),
        ),
      ],
    ),
  ],
  answers: {
    few: [update('editor', { btns: 'strong,em;link' })],
    all: [update('editor', { btns: '' })],
    replace: [ask('editor', 'replaceSelection', '<i>here</i>')],
    source: [ask('editor', 'switchMode', 'an id')],
  },
};

/**
 * Two libraries are needed on one page, so their requirements are merged. Should both have the
 * same key, the one of the ClockPicker wins, being spread last.
 */
export const pickers: Example = {
  requirements: { ...ColorPicker, ...ClockPicker },
  elements: [
    ionPage(
      'Pickers',
      [],
      [
        row({ c: 'ColorPicker', value: 'tomato', events: ['onChange'] }),
        row({ c: 'ClockPicker', value: '08:30', events: ['onChange'] }),
      ],
    ),
  ],
};

/** Its library comes from the payment service, which wants a key. */
export const payment: Example = {
  requirements: StripeButton,
  elements: [
    ionPage(
      'Payment',
      [],
      [row({ c: 'StripeButton', innerText: 'Pay 10 €', amount: 1000, currency: 'eur', events: ['onPay'] })],
    ),
  ],
};

/**
 * The chat starts with DOMAccess at r, and the first button raises it to rw. The form with its
 * named field gives the page something to be read or written. The second button sends two commands
 * in one answer, with the session started before the message is added.
 */
export const chat: Example = {
  requirements: ChatView,
  elements: [
    ionPage(
      'Chat',
      [],
      [
        {
          c: 'Container',
          name: 'Form',
          style: { margin: '16px' },
          children: [{ c: 'Input', name: 'Field', value: 'a text', events: ['onChange'] }],
        },
        row(button('write', 'Let it write'), button('say', 'Say something')),
        {
          c: 'ChatView',
          id: 'chat',
          title: 'Bot',
          serverUrl: 'chat.html#',
          DOMAccess: 'r',
          enabled: true,
          style: { height: '400px' },
          events: ['onMessage'],
        },
      ],
    ),
  ],
  answers: {
    write: [update('chat', { DOMAccess: 'rw' })],
    say: [ask('chat', 'startSession', {}), ask('chat', 'addMessage', 'Hello')],
  },
};
