import { settled, type Resumer, type Waiting } from '../../shared/coroutine.ts';
import type { ConnectorReply } from '../../shared/wire/parent-message.ts';
import { answerCall, askConnector, endCalls } from '../core/connector-calls.ts';
import { isOffline } from '../core/host.ts';
import { publish } from '../core/namespace.ts';
import { hide } from './hide.ts';

interface Command {
  cmd?: string;
  type: 'cm' | 'do';
  obj: string | object;
  args?: readonly unknown[];
}

/**
 * A plugin inside a connector, which the parent process knows by name. Its methods belong to instances there: named ones,
 * or those for which objects of this side stand.
 */
export class RemotePlugin {
  static readonly msgTypes = { callMethod: 'cm', destroyObject: 'do' } as const;

  declare readonly app: { readonly id: string };
  /** The connector's name, "://" and the plugin's. */
  declare readonly name: string;
  declare readonly APIKey: string | undefined;
  /** The objects that the connector knows, by index. */
  declare readonly instances: Record<string, object>;
  declare instanceIndex: number;

  constructor(app: { readonly id: string }, name: string, APIKey?: string) {
    if (isOffline()) throw new Error('Cannot create App.RemotePlugin instance in offline mode');
    Object.assign(this, { app, name, instances: {}, instanceIndex: 0 });
    hide(this, { APIKey });
  }

  /** Describes an object to the connector when it first hears of it. */
  serializeObject(_object: object): object | undefined {
    return undefined;
  }

  /** The callback gets a result that comes beside an error, too. */
  callMethod(
    instance: string | object,
    method: string,
    args?: readonly unknown[],
    done?: Resumer<any>,
  ): Waiting<unknown> {
    const obj = typeof instance === 'string' ? instance : this.introduce(instance);
    return this.sendMessage(
      { cmd: method, type: RemotePlugin.msgTypes.callMethod, obj, args: args ?? [] },
      done,
    );
  }

  private introduce(object: object): object {
    const known = this.indexOf(object);
    if (known !== undefined) return { instanceIndex: known };
    const instanceIndex = this.instanceIndex++;
    this.instances[instanceIndex] = object;
    return { ...this.serializeObject(object), instanceIndex };
  }
  /** A text, as the wire has it for objects that it knows. */
  private indexOf(object: object): string | undefined {
    return Object.keys(this.instances).find((index) => this.instances[index] === object);
  }

  /** Lets the connector forget an object's instance, and forgets the object. */
  destroyObject(object: object, done?: Resumer<any>): Waiting<unknown> {
    const instanceIndex = this.indexOf(object);
    const obj = {
      ...this.serializeObject(object),
      ...(instanceIndex === undefined ? {} : { instanceIndex }),
    };
    if (instanceIndex !== undefined) delete this.instances[instanceIndex];
    return this.sendMessage({ type: RemotePlugin.msgTypes.destroyObject, obj }, done);
  }

  sendMessage(command: Command, done?: Resumer<any>): Waiting<unknown> {
    const [conn = '', plugin = ''] = this.name.split('://');
    const request = {
      conn,
      data: { ...command, plugin },
      ...(this.APIKey === undefined ? {} : { key: this.APIKey }),
    };
    const outcome = new Promise((resolve, reject) =>
      askConnector(request, ({ result, error: text }) => {
        const error = text ? new Error(text) : undefined;
        if (error && !done) return reject(error);
        resolve(result);
        if (error) done!(result, error);
        else done?.(result);
      }),
    );
    outcome.catch(() => {}); // whoever neither waits nor gives a callback does not want to know
    return settled(outcome);
  }

  static handleResponse(reply: ConnectorReply): void {
    answerCall(reply);
  }
  static handleDisconnect(reply: ConnectorReply): void {
    endCalls(reply);
  }
}
publish('RemotePlugin', RemotePlugin);
