import { bridges, launcher, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';

/** Reads a code with the phone's camera, for one app at a time. */
let isScanning = false;

/** Milliseconds without "back": the key that closes the scanner must not close anything behind it. */
const backPause = 250;

const commands = {
  async scan() {
    if (isScanning) throw new Error('Already scanning');
    isScanning = true;
    try {
      return (await phone.codes.scan()).text;
    } finally {
      isScanning = false;
      launcher.disableBackButton(backPause);
    }
  },
} satisfies Commands<'barcodeScanner'>;
bridges['BarcodeScanner'] = { commands };
