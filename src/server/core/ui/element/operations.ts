import { wait, type Waiting } from '../../../../shared/coroutine.ts';
import { prepare } from '../../../../shared/waiting-methods.ts';
import { widgetOperations } from '../../../../shared/widgets/operations.ts';
import { callWidget, type RemElem } from '../rem-elem.ts';

/** What only some widgets can do, as methods of their elements. */

const request = (name: string) =>
  function (this: RemElem, ...params: unknown[]): void {
    callWidget(this, name, { params });
  };

const question = (name: string) =>
  function* (this: RemElem): Waiting<unknown> {
    return yield* wait((resume) => callWidget(this, name, { params: [this.gencb(resume)] }));
  };

/** By widget class. */
const operations = new Map<string | undefined, object>();
for (const [widget, names] of Object.entries(widgetOperations)) {
  const methods: Record<string, unknown> = {};
  for (const [name, answers] of Object.entries(names as Record<string, boolean>)) {
    methods[name] = answers ? question(name) : request(name);
  }
  prepare(methods, (element: RemElem) => element.app.id);
  operations.set(widget, methods);
}

export const operationsOf = (widget: string | undefined): object | undefined => operations.get(widget);
