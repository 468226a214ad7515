import { emulations } from '../../shared/bridge/emulation.ts';

/** A browser can't answer a touch with one of its own; whoever asks for it waits for nothing. */
class Haptic {
  feedback(): void {}
}
emulations['Haptic'] = Haptic;
