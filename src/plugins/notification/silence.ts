import { phone } from '../../web/phone/host.ts';

/** How long it takes the phone at most to answer, or to show its dialog, in milliseconds. */
const firstLook = 2000;
/** How long a push service may take after that. */
const patience = 8000;

/**
 * Phones tell nobody when their owner refuses notifications, nor when their push service is out of reach, and whoever has
 * asked would wait for ever. Their dialog sends the launcher to the background: that time does not count.
 */
export function watchForSilence(onSilence: (reason: string) => void): () => void {
  let timer: number | undefined;
  const look = async (): Promise<void> => {
    if ((await phone.notifications?.hasPermission()) === false) onSilence('permission denied');
    else timer = window.setTimeout(onSilence, patience, 'the push service does not answer');
  };
  const rest = (): void => clearTimeout(timer);
  const wait = (): void => {
    rest();
    timer = window.setTimeout(() => void look(), firstLook);
  };
  const listeners = { pause: rest, resign: rest, resume: wait, active: wait };
  for (const [name, listener] of Object.entries(listeners)) document.addEventListener(name, listener);
  wait();
  return () => {
    rest();
    for (const [name, listener] of Object.entries(listeners)) document.removeEventListener(name, listener);
  };
}
