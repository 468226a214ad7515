import type { StripeButton as Properties } from '../../shared/widgets/wrappers/stripe-button.ts';
import { Button } from '../base/button.ts';
import { abs } from '../runtime/addresses.ts';
import type { PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { pressCounts } from '../runtime/frame/touches.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { listen } from '../runtime/element/owned.ts';
import { eventOf } from '../ui/report.ts';

/** What the checkout opens with; only what was given. */
type CheckoutOptions = Record<string, unknown>;

interface CheckoutHandler {
  open(options: CheckoutOptions): void;
  close(): void;
}

/** The page library of the payment service, which the screen requires. */
interface Checkout {
  configure(settings: { key: string | undefined; token: (token: unknown) => void }): CheckoutHandler;
}

const setting =
  (name: string) =>
  (button: StripeButton, value: unknown): void => {
    button.settings[name] = value;
  };

const properties: PropertyTable<StripeButton, Properties> = {
  key(button, key) {
    if (key === button.key) return;
    button.key = key;
    button.configure();
  },
  logo(button, logo) {
    // The shell's page shows it, from where a relative address leads elsewhere.
    button.settings['image'] = logo && new URL(abs(logo), document.baseURI).href;
  },
  title: setting('name'),
  text: setting('description'),
  amount: setting('amount'),
  currency: setting('currency'),
  email: setting('email'),
  panelLabel: setting('panelLabel'),
  allowRememberMe: setting('allowRememberMe'),
};

/** The shell has one form in all, which pays to the button that was configured last: this is its id. */
let configured: string | undefined;

/** A button that takes a card payment: in a phone's shell by its plugin, in a browser by the service's own library. */
export class StripeButton extends Button {
  declare key?: string;
  declare settings: CheckoutOptions;
  declare handler?: CheckoutHandler | undefined;

  override build(definition: WidgetDefinition): void {
    Object.assign(this, { settings: {}, key: definition['key'] });
    this.configure(); // without the library there is no button
    super.build(definition);
    listen(this, window, 'popstate', () => this.handlerClose());
    this.domObj.addEventListener(Client.mainFrame.isEditing() ? 'dblclick' : 'click', (event) => {
      event.preventDefault();
      if (pressCounts(event, this)) this.handlerOpen({ ...this.settings });
    });
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }

  /** True when the shell's plugin has taken the request. */
  private askShell(id: string, cnt: object): boolean {
    const { device } = Client.mainFrame;
    if (device.hasNativeShell()) device.post({ obj: 'device-stripe', id, cnt });
    return device.hasNativeShell();
  }

  configure(): void {
    const { id, key } = this;
    configured = id;
    if (this.askShell('configure', { key, obj: id, id: 'onPay' })) return;
    const { StripeCheckout: checkout } = globalThis as unknown as { StripeCheckout?: Checkout };
    if (!checkout) throw new Error("The payment service's library has not loaded");
    this.handler = checkout.configure({
      key,
      token: (token) => Client.mainFrame.sendEvents([eventOf(this, 'onPay', token)]),
    });
  }
  handlerOpen(options: CheckoutOptions): void {
    if (configured !== this.id && Client.mainFrame.device.hasNativeShell()) this.configure();
    if (!this.askShell('handlerOpen', options)) this.handler!.open(options);
  }
  handlerClose(): void {
    if (!this.askShell('handlerClose', {})) this.handler!.close();
  }
}
publish({ StripeButton });
