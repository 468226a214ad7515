/*
 * Turns a call such as createPayment(options) into an HTTP request to the payment service and
 * hands its answer, or an error, back to the caller. The operations are built from the table
 * requests, both as types and as methods. A call goes through start to send, which fills the path,
 * gathers the parameters and passes them to the client in stripeObj. The client encodes them as a
 * form, adds the key and turns a status from 300 up into PaymentRefused. setKey has to come before
 * the first call, since a client without a key refuses to send.
 */
import { generateUID36 } from '../../../shared/ids.ts';
import { publish } from '../../core/namespace.ts';
import { hide } from '../hide.ts';
import { start, withOperations, type Maybe, type Operation } from '../operations.ts';
import { ask, idOf } from '../rest.ts';
import { settings } from '../settings.ts';
import { requests, type PaymentName, type PaymentRequest } from './requests.ts';

type Parameters = Record<string, unknown>;

/** What an argument may be, told by its name: all but these are ids. */
interface Kinds {
  options: Parameters;
  newProperties: Parameters;
  metadata: Parameters;
  atPeriodEnd: boolean;
}
/**
 * Walks through the names from the left: an id becomes a required string, and the first name found
 * in Kinds ends the list. Such a name therefore has to stand last in its request. For example,
 * 'customer', 'options' gives an id followed by optional parameters.
 */
type ArgumentsOf<Names extends readonly string[]> = Names extends readonly [
  infer Name,
  ...infer Rest extends readonly string[],
]
  ? Name extends keyof Kinds
    ? Maybe<Kinds[Name]>
    : [id: string, ...ArgumentsOf<Rest>]
  : [];
type Operations = {
  [Name in PaymentName]: (typeof requests)[Name] extends readonly [
    any,
    any,
    ...infer Names extends readonly string[],
  ]
    ? Operation<ArgumentsOf<Names>, any>
    : never;
};

/** What an operation sets among the request's parameters, whatever the caller has there. */
const fixed: { [Name in PaymentName]?: (args: Parameters) => Parameters } = {
  // idOf is called for its check only. Its result is escaped for a path, and the form escapes
  // values itself, so the plain id is sent.
  createSubscription: ({ customer }) => ({ customer: idOf(customer) && customer }),
  createRefund: ({ charge }) => ({ charge: idOf(charge) && charge }),
  getUpcomingInvoice: ({ customer }) => ({ customer: idOf(customer) && customer }),
  getCardsAccountList: () => ({ object: 'card' }),
  deleteSubscription: ({ atPeriodEnd }) => ({ at_period_end: atPeriodEnd === true }),
};

/** A refusal of the payment service, with all that it says about it. */
export class PaymentRefused extends Error {
  declare readonly statusCode: number;
  /** Such as "card_error". */
  declare readonly type?: string;
  declare readonly code?: string;

  constructor(statusCode: number, body: unknown) {
    const { error } = (body ?? {}) as { error?: { message?: string } };
    super(error?.message ?? `The payment service answered ${statusCode}`);
    const { message, ...rest } = error ?? {};
    // The status comes last, so a field of the same name in the answer can't replace it.
    Object.assign(this, rest, { statusCode });
  }
}

/** Speaks to the service under one key. */
class PaymentClient {
  declare private readonly key: string;

  constructor(key: string) {
    hide(this, { key });
  }

  async request(
    verb: PaymentRequest[0],
    path: string,
    parameters: Parameters,
    once?: string,
  ): Promise<unknown> {
    if (!this.key) throw new Error('The payment service needs a key: call setKey first');
    // Read at each request, so a change of the settings counts from the next call on.
    const { url, version } = settings.payments;
    // A POST carries this as its body, GET and DELETE as the query, which is left off when there
    // are no parameters.
    const form = new URLSearchParams(formOf(parameters)).toString();
    const isPost = verb === 'POST';
    const { statusCode, body } = await ask(
      'payment service',
      `${url}/v1/${path}${form && !isPost ? `?${form}` : ''}`,
      {
        method: verb,
        headers: {
          Authorization: `Bearer ${this.key}`,
          ...(version ? { 'Stripe-Version': version } : {}),
          ...(once ? { 'Idempotency-Key': once } : {}),
          ...(isPost ? { 'Content-Type': 'application/x-www-form-urlencoded' } : {}),
        },
        ...(isPost ? { body: form } : {}),
      },
    );
    if (statusCode >= 300) throw new PaymentRefused(statusCode, body);
    return body;
  }
}

/** Records and lists as a form has them: `card[number]`, `items[0][plan]`. */
function formOf(value: unknown, name = ''): [string, string][] {
  // An undefined value is left out, while null is sent as a name with an empty value.
  if (value === undefined) return [];
  // Has to come before the walk through entries, since a Date has none and would vanish. Seconds
  // are rounded down: 1999 ms gives 1.
  if (value instanceof Date) return [[name, String(Math.floor(value.getTime() / 1000))]];
  if (typeof value !== 'object' || value === null) return [[name, String(value ?? '')]];
  // The name grows with the depth: { card: { number: '42' } } gives card[number]=42. Arrays have
  // their indexes as keys, so tags: ['a'] gives tags[0]=a. An empty list or record adds nothing.
  return Object.entries(value).flatMap(([key, inner]) => formOf(inner, name ? `${name}[${key}]` : key));
}

/**
 * Being async, it turns a missing id or key into a rejection, which start can pass on like a
 * refusal of the service.
 */
async function send({ stripeObj }: Stripe, name: PaymentName, given: unknown[]): Promise<unknown> {
  const [verb, template, ...names] = requests[name] as PaymentRequest;
  const args: Parameters = Object.fromEntries(names.map((argument, i) => [argument, given[i]]));
  const path = template.replace(/:(\w+)/g, (_, id: string) => idOf(args[id]));
  // A request names at most one of these three; without any, an empty record takes the fixed
  // values.
  const parameters = (args['options'] ?? args['newProperties'] ?? args['metadata'] ?? {}) as Parameters;
  // Comes after the caller's values so that the fixed ones win. It writes into the record that the
  // caller gave; where nothing is fixed, Object.assign ignores the undefined.
  Object.assign(parameters, fixed[name]?.(args));
  // Each call is a payment of its own, but one that the network repeats is not.
  return stripeObj.request(verb, path, parameters, name === 'createPayment' ? generateUID36() : undefined);
}

const Operated = withOperations<Operations, Stripe>(Object.keys(requests), (self, name, args, done) =>
  start(self, () => send(self, name as PaymentName, args), done),
);

/** The payment service, under the key that the app sets. */
export class Stripe extends Operated {
  declare stripeObj: PaymentClient;

  constructor() {
    super();
    this.stripeObj = new PaymentClient('');
  }

  setKey(privateKey: string): void {
    // A new client replaces the old one, so requests under way keep the key they began with. A key
    // read from a file often ends in a line break, which a header can't hold.
    this.stripeObj = new PaymentClient(privateKey.trim());
  }
}
publish('Stripe', Stripe);
