import { bridges, type Commands } from '../../shared/bridge/phone.ts';

const commands = {
  /** The host brings this to phones whose web view can't do it. */
  vibrate: ({ time }) => void navigator.vibrate?.(time),
} satisfies Commands<'vibration'>;
bridges['Vibration'] = { commands };
