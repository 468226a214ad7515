import { host } from '../../core/host.ts';
import type { Session } from '../../core/session/session.ts';
import type { DTTRequest } from './dtt-request.ts';
import { updateSessionInfo } from './session-index.ts';
import { appendToTraceFile } from './trace-file.ts';
import type { Delivery } from './types.ts';

/** The ways of a page's trace: over the socket of its proxy, or inside the design environment's own page. */
interface TraceProxy {
  sendDTT?(delivery: Delivery): void;
  getDocument?(): DesignDocument | undefined;
}

interface DesignDocument {
  listeners: { type: string; obj: { app?: unknown }; cb(delivery: Delivery): void }[];
  sendMessage(message: { type: 'dtt'; cnt: Delivery }): void;
}

/** Hands a request's new items to whoever reads the trace. */
export function deliver(request: DTTRequest): void {
  const { app, appid, traceEnabled } = request.parent;
  if (traceEnabled) {
    if (!request.parent.canTraceSession()) return;
    updateSessionInfo(app, { dttFile: true });
    appendToTraceFile(app.id, { appid, req: request.save() });
  } else if (host.mode === 'process') {
    host.send({ type: 'dtt', sid: app.id, content: { appid, req: request.save() } });
  } else if (app.proxy) toDesign(app.proxy, { appid, req: request.save() });
}

function toDesign(proxy: NonNullable<Session['proxy']> & TraceProxy, delivery: Delivery): void {
  if (proxy.sendDTT) {
    proxy.sendDTT({ ...delivery, offline: true });
    return;
  }
  const document = proxy.getDocument?.();
  document?.listeners.find(({ type, obj }) => type === 'dtt' && obj.app === proxy)?.cb(delivery);
  document?.sendMessage({ type: 'dtt', cnt: delivery });
}
