import { lend } from '../../src/web/phone/host.ts';
import { cordovaServices } from '../../src/web/phone/cordova-services.ts';

type Callback = (value?: unknown) => void;

/** One call of a plugin: what it was given, and the functions with which it may answer. */
interface Call {
  name: string;
  values: unknown[];
  report: Callback;
  fail: Callback;
}

/**
 * Takes the place of any plugins of a phone among the page's globals. It notes what they are asked, and answers at once as
 * prepared: by default with the name of the operation.
 */
export class PluginRecorder {
  calls: Call[] = [];
  /** By operation; an Error makes it fail with its cause, or with itself. `undefined` as a value is an answer, too. */
  answers: Record<string, unknown> = {};
  /** Operations that do not answer; the test does, through the call. */
  silent = new Set<string>();

  /** The plugins' places, as "plugins.calendar". */
  constructor(...places: string[]) {
    for (const place of places) this.stand(place);
    lend(cordovaServices);
  }

  private stand(path: string): void {
    const names = path.split('.');
    const last = names.pop()!;
    let place = globalThis as unknown as Record<string, any>;
    for (const name of names) place = place[name] ??= {};
    const plugin = new Proxy({} as Record<string, unknown>, {
      get: (own, name: string) => (name in own ? own[name] : (...given: unknown[]) => this.note(name, given)),
    });
    Object.defineProperty(place, last, { value: plugin, configurable: true });
  }

  private note(name: string, given: unknown[]): unknown {
    const functions = given.filter((value): value is Callback => typeof value === 'function');
    const ignore = (): void => {};
    const [report = ignore, fail = ignore] = functions;
    const values = given.filter((value) => typeof value !== 'function');
    while (values.length && values.at(-1) === undefined) values.pop();
    this.calls.push({ name, values, report, fail });
    if (this.silent.has(name)) return `${name} ${this.calls.length}`; // a watch's id
    const answer = name in this.answers ? this.answers[name] : name;
    const isFailure = answer instanceof Error;
    const value = isFailure ? (answer.cause ?? answer) : answer;
    if (!functions.length) return isFailure ? Promise.reject(value) : Promise.resolve(value);
    (isFailure ? fail : report)(value);
    return undefined;
  }

  /** What has been asked since the last look. */
  taken(): unknown[][] {
    return this.calls.splice(0).map(({ name, values }) => [name, ...values]);
  }
}

/** A plugin's failure, as it gives it. */
export const failure = (value: unknown): Error => new Error('failure', { cause: value });
