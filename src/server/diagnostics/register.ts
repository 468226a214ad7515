import { processServices, provide } from '../core/services.ts';
import { Analytics } from './analytics/analytics.ts';
import { Feedback } from './feedback/feedback.ts';
import type { TraceTag } from './trace/console-capture.ts';
import { DTT } from './trace/dtt.ts';

/** Gives every session its trace, its analytics and its feedback, and the process what it needs of them. */

provide('trace', (session) => new DTT(session));
provide('analytics', (session) => new Analytics(session));
provide('feedback', (session) => new Feedback(session));

Object.assign(processServices, {
  traceForm: (value, level, keep) => DTT.convertValue(value, keep, undefined, level),
  updateTraceIndex(session, data) {
    if ('end' in data) session.dttobj.currRequest?.close(); // nobody else would end it now
    DTT.updateSessionInfo(session, data);
  },
  purgeTraces: DTT.purgeSessionsInfo,
  logUncaughtException: (exception) => Analytics.logUncaughtException(exception),
  errorLine(session, line) {
    if (session) console.error({ tag: 'dtt', app: session } satisfies TraceTag, line);
    else console.error(line);
  },
} satisfies Partial<typeof processServices>);
