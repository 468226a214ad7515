import { wait, type Waiting } from '../../../../shared/coroutine.ts';
import { prepare } from '../../../../shared/waiting-methods.ts';
import { widgetOperations } from '../../../../shared/widgets/operations.ts';
import { callWidget, type RemElem } from '../rem-elem.ts';

/** What only some widgets can do, as methods of their elements. */

const request = (name: string) =>
  function (this: RemElem, ...params: unknown[]): void {
    callWidget(this, name, { params });
  };

function question(name: string, takes: number): unknown {
  const method = function* (this: RemElem, ...given: unknown[]): Waiting<unknown> {
    const values = Array.from({ length: takes }, (_, place) => given[place]);
    return yield* wait((resume) => callWidget(this, name, { params: [...values, this.gencb(resume)] }));
  };
  return Object.defineProperty(method, 'length', { value: takes }); // behind so many values stands a callback
}

/** By widget class. */
const operations = new Map<string | undefined, object>();
for (const [widget, names] of Object.entries(widgetOperations)) {
  const methods: Record<string, unknown> = {};
  for (const [name, takes] of Object.entries(names as Record<string, false | number>)) {
    methods[name] = takes === false ? request(name) : question(name, takes);
  }
  prepare(methods, (element: RemElem) => element.app.id);
  operations.set(widget, methods);
}

export const operationsOf = (widget: string | undefined): object | undefined => operations.get(widget);
