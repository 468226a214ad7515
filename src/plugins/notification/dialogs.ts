import { bridges, type Command } from '../../shared/bridge/phone.ts';
import { Queue } from '../../shared/queue.ts';
import { phone } from '../../web/phone/host.ts';
import { isIPhone } from '../../web/phone/platform.ts';

/**
 * The phone's own dialogs. It shows one at a time, in the order in which apps ask for them, so all wait here for the one that
 * is open. They work before and without the rest of the plugin.
 */
const dialogs = new Queue();

/** The phone takes texts alone, and none in place of a missing one. */
const textOf = (value: unknown): string | undefined => (value == null ? undefined : String(value));
const textsOf = (values: unknown): string[] | undefined =>
  Array.isArray(values) ? values.map(String) : undefined;

/** Milliseconds before a prompt: an iPhone would show its keyboard and hide it at once. */
const keyboardDelay = 400;

export const dialogCommands = {
  alert: ({ message, title, buttonName }) =>
    dialogs.run(async () => {
      await phone.dialogs.alert(String(message), textOf(title), textOf(buttonName));
      return true;
    }),
  /** Gives the number of the pressed button, from 1. */
  confirm: ({ message, title, buttonLabels }) =>
    dialogs.run(() => phone.dialogs.confirm(String(message), textOf(title), textsOf(buttonLabels))),
  prompt: ({ message, title, buttonLabels, defaultText }) =>
    dialogs.run(async () => {
      if (isIPhone()) await new Promise((done) => setTimeout(done, keyboardDelay));
      const labels = textsOf(buttonLabels);
      return phone.dialogs.prompt(String(message), textOf(title), labels, textOf(defaultText));
    }),
} satisfies Record<string, Command>;

bridges['Notification'] = { commands: dialogCommands };
