import { bridges, launcher, type Commands, type PhoneRequest } from '../../shared/bridge/phone.ts';
import { loadSdk } from '../sdk-script.ts';

/** Opens the payment service's form for the apps' payment buttons, since it can't stand in an app's frame. */

interface Handler {
  open?(options: object): void;
  close?(): void;
}
/** The payment service's page library. */
interface Checkout {
  configure(settings: { key: unknown; token: (token: unknown) => void }): Handler;
}
const checkout = (): Checkout | undefined =>
  (globalThis as unknown as { StripeCheckout?: Checkout }).StripeCheckout;

/** There is one form in all: a payment goes to the button that was configured last. */
let handler: Handler | undefined;
let loading: Promise<void> | undefined;

interface Button {
  key?: string;
  /** The button's element in its app. */
  obj?: string;
}

function configure({ key, obj }: Button, request: PhoneRequest): void {
  handler = checkout()?.configure({ key, token: (token) => request.sendEvent('Pay', token, obj) }) ?? handler;
}

/** The library is loaded for the first button. */
async function load(address: string): Promise<void> {
  try {
    await (loading ??= loadSdk(address));
  } catch (error) {
    console.warn('Nobody can pay:', error);
    loading = undefined;
  }
}

const commands = {
  configure(button: Button, request) {
    const { checkoutURL } = launcher.config;
    if (checkout() || !checkoutURL) configure(button, request);
    else void load(checkoutURL).then(() => configure(button, request));
  },
  handlerOpen(options) {
    handler?.open?.(options);
  },
  handlerClose() {
    handler?.close?.();
  },
} satisfies Commands<'stripe'>;
bridges['Stripe'] = { commands };
