import { expect, test, vi } from 'vitest';
import { lendLauncher, PhoneApp } from '../../../test/setup/phone-app.ts';
import { launcher } from '../../shared/bridge/phone.ts';
import './phone.ts';

test('a payment goes to the button that was configured last', async () => {
  const [club, other] = [new PhoneApp(), new PhoneApp('Other')];
  lendLauncher(club, other);
  const button = (app: PhoneApp, obj: string): void =>
    app.tell('stripe', 'configure', { key: 'pk', obj, id: 'onPay' });
  const use = (): void => {
    club.tell('stripe', 'handlerOpen', { amount: 100 });
    club.tell('stripe', 'handlerClose');
  };
  button(club, 'b1');
  use();
  expect(document.querySelector('script')).toBeNull();

  Object.assign(launcher.config, { checkoutURL: 'https://pay.test/checkout.js' });
  button(club, 'b1');
  button(other, 'b2');
  const [script, ...more] = document.querySelectorAll('script');
  expect([script!.src, more]).toEqual(['https://pay.test/checkout.js', []]);
  const calls: unknown[] = [];
  const configure = vi.fn(({ token }: { key: string; token: (token: object) => void }) => ({
    open(options: object) {
      calls.push(options);
      token({ id: 'tok' });
      return true; // whatever the library gives is no answer
    },
    close: () => void calls.push('close'),
  }));
  vi.stubGlobal('StripeCheckout', { configure });
  script!.dispatchEvent(new Event('load'));
  await vi.waitUntil(() => configure.mock.calls.length > 1);
  use();
  expect(calls).toEqual([{ amount: 100 }, 'close']);
  expect([club.sent, other.sent]).toEqual([
    [],
    [{ obj: 'b2', id: 'onPay', content: { id: 'tok' }, destination: 'app' }],
  ]);
});
