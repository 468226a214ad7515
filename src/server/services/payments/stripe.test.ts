/*
 * Runs payment operations against a local recorder in place of the payment service and compares
 * the requests that arrive there with what the calls should produce. The settings point to the
 * recorder from before the first test until after the last. Before each test the recorder is
 * emptied and a new Stripe gets its key, so requests and keys don't pass from one test to the
 * next.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { Recorder } from '../../../../test/setup/recorder.ts';
import { outcome } from '../../../../test/setup/waiting.ts';
import { settings } from '../settings.ts';
import { requests } from './requests.ts';
import { Stripe } from './stripe.ts';

const service = new Recorder();
/**
 * Read before beforeAll overwrites it, so that afterAll can put it back.
 */
const { url } = settings.payments;
let stripe: Stripe;

beforeAll(async () => {
  await service.start();
  settings.payments.url = service.url;
});
afterAll(() => {
  settings.payments.url = url;
  service.stop();
});
beforeEach(() => {
  service.take();
  stripe = new Stripe();
  // The space and the line break must be gone from the header, which is expected as "Bearer key".
  stripe.setKey(' key\n');
});

test('every path gets its ids from the arguments', () => {
  for (const [, path, ...args] of Object.values(requests)) {
    // The types can't see a misspelled name, and send would then look up an id that nobody gave.
    for (const [, id] of path.matchAll(/:(\w+)/g)) expect(args).toContain(id);
  }
});

test('each payment is one of its own', async () => {
  const options = { amount: 500, card: { number: '42' }, tags: ['a'] };
  // Both calls have the same content, so only the idempotency key can tell them apart.
  await Promise.all([outcome(stripe.createPayment(options)), outcome(stripe.createPayment(options))]);
  const [first, second] = service.take();
  expect(first).toMatchObject({
    line: 'POST /v1/charges',
    headers: { authorization: 'Bearer key' },
    body: { amount: '500', 'card[number]': '42', 'tags[0]': 'a' },
  });
  expect(first!.headers['idempotency-key']).toMatch(/^[\da-f-]{36}$/);
  expect(second!.headers['idempotency-key']).not.toBe(first!.headers['idempotency-key']);
});

test('some parameters are set, whatever the caller has there', async () => {
  const options = { customer: 'other', plan: 'gold' };
  await outcome(stripe.createSubscription('cus_1', options));
  // The id is written into the caller's own record, over "other".
  expect(options.customer).toBe('cus_1');
  await outcome(stripe.createRefund('ch_1'));
  expect(service.take().map(({ body }) => body)).toEqual([
    { customer: 'cus_1', plan: 'gold' },
    { charge: 'ch_1' },
  ]);
  await outcome(stripe.getCardsAccountList('acct_1', { object: 'bank_account' }));
  // Only the boolean true counts, so the string is sent as false.
  await outcome(stripe.deleteSubscription('sub_1', 'true' as never));
  await outcome(stripe.deleteSubscription('sub_1', true));
  // The refund comes first here but last in the path, and the slash in the fee's id must not split
  // the path.
  await outcome(stripe.getApplicationFeeRefund('fr_1', 'fee/1'));
  await outcome(stripe.cancelPayout('po_1'));
  expect(service.lines()).toEqual([
    'GET /v1/accounts/acct_1/external_accounts?object=card',
    'DELETE /v1/subscriptions/sub_1?at_period_end=false',
    'DELETE /v1/subscriptions/sub_1?at_period_end=true',
    'GET /v1/application_fees/fee%2F1/refunds/fr_1',
    'POST /v1/payouts/po_1/cancel',
  ]);
});

test('what fails is told once, and no request leaves without an id or a key', async () => {
  await expect(outcome(stripe.getCustomer(''))).rejects.toThrow('An id is missing');
  await expect(outcome(stripe.deletePaymentSource('cus_1', '..'))).rejects.toThrow('".." is no id');
  await expect(outcome(new Stripe().getCustomer('cus_1'))).rejects.toThrow('call setKey first');
  // Checked before the recorder gets its refusing answer, as the three calls above must fail
  // without sending.
  expect(service.take()).toEqual([]);
  service.answer = () => ({ status: 402, body: { error: { type: 'card_error', message: 'Declined' } } });
  const answers: unknown[][] = [];
  await new Promise<void>((done) => {
    stripe.getCustomerList((...answer) => {
      answers.push(answer);
      done();
    });
  });
  expect(answers).toEqual([
    [null, expect.objectContaining({ message: 'Declined', type: 'card_error', statusCode: 402 })],
  ]);
  // The key sits in the client under stripeObj and must not appear when an app writes the object
  // out.
  expect(JSON.stringify(stripe)).not.toContain('key');
});
