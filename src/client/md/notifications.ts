/*
 * Turns a phone's notification commands into boxes on the page and sends each answer back through
 * the emulator it is called on. The `id` of the command picks the kind of box, and the reply goes
 * out under the same `obj` with `CB` added, so `confirm` is answered as `confirmCB`. A beep plays
 * a tone and sends no reply.
 */
import type { DeviceCommand } from '../../shared/bridge/message.ts';
import type { ShellEmulator } from '../emulator/shell-emulator.ts';
import { MDAlert, type AlertKind, type AlertOptions } from './alert.ts';

/** A short tone. */
const sound =
  'data:audio/mpeg;base64,/+MYxAAOwWcsmYCyAnAJAIAOAAAAigm542//D0gaABAIAcAAAgDC+FADGgjcD6wA4CANv2/tAaA2L0SUg4uYokcgma/+g8Sq/+MYxAAMgVKYEcHQAoA////////8y7zv6x7Yr772MNLUeQSgYedpGdzuPPAURVE1iB/5esU+g2pprBxsVIPpTEFNRQMACQgA/+MYxAAHkVbIYAMM5wM9ufWjzMH2fJrUKwtCCHQ1EswVqXqyDASaNBspNVMQU1FAwAJCAAEAAAAAAAAAAAAAAAAAAAAAAAAA';

interface Request {
  message?: string;
  title?: string;
  buttonName?: string;
  buttonLabels?: string[];
  defaultText?: string;
}

const { ALERT, CONFIRM, PROMPT } = MDAlert.AlertType;

/**
 * Shows the dialogs of a phone as boxes of the family. The emulator has them as its operation `onDeviceNotificationMessage`, for
 * apps that prefer them to those of the browser.
 */
export function onDeviceNotificationMessage(this: ShellEmulator, { obj, id, cnt }: DeviceCommand): void {
  if (obj !== 'device-notification') return;
  const { message: content, title, buttonName, buttonLabels, defaultText } = (cnt ?? {}) as Request;
  const ask = (kind: AlertKind, more: AlertOptions, read: (answer: any) => unknown): MDAlert =>
    new MDAlert(kind, { content, title, ...more }, (answer) => {
      this.sendMessage({ obj, id: `${id}CB`, content: read(answer) });
    });
  switch (id) {
    case 'alert':
      ask(ALERT, { actions: buttonName ? [buttonName] : [] }, () => '');
      break;
    case 'confirm':
      // Buttons count from 1 in the reply: a truthy answer is 1, any other is 2.
      ask(CONFIRM, { actions: buttonLabels }, (yes) => ({ result: yes ? 1 : 2 }));
      break;
    case 'prompt':
      // Only null stands for the second button. An empty text is still an answer and gives
      // `buttonIndex` 1.
      ask(PROMPT, { actions: buttonLabels, inputValue: defaultText }, (input1) => ({
        result: { buttonIndex: input1 === null ? 2 : 1, input1 },
      }));
      break;
    case 'beep':
      beep(Number(cnt));
  }
}

/** Sounds that often, once a second. */
function beep(times: number): void {
  let left = times;
  // The first tone comes after one second. With 2, two ticks play and the third stops the timer;
  // with 0 or NaN the first tick stops it in silence.
  const timer = setInterval(() => {
    if (left > 0) new Audio(sound).play().catch((error) => console.warn('No sound:', error));
    else clearInterval(timer);
    left--;
  }, 1000);
}
