import { emulations, type EmulatorRequest } from '../../shared/bridge/emulation.ts';

/** A browser has the keyboard of its computer. What apps copy and paste stays with them. */
class Keyboard {
  hide(): void {}
  hideViewAccessoryBar(): void {}
  copy(): void {}
  paste(request: EmulatorRequest): void {
    request.setResult('');
  }
}
emulations['Keyboard'] = Keyboard;
