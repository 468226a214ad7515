import type { ParameterChange } from '../../../shared/wire/parent-message.ts';
import { host, isOffline } from '../host.ts';
import { state } from '../process/state.ts';
import type { Session } from './session.ts';

export type Change = ParameterChange;

/** The traces' type of a log line. */
const logItem = 'l';

export const getParameter = (name: string): string | undefined =>
  state.params && Object.hasOwn(state.params, name) ? state.params[name] : undefined;

/** Changes a parameter. Online the host tells every process, this one too, and only then it holds. */
export function setParameter(session: Session, name: string, value: string): void {
  const old = getParameter(name);
  if (value === old) return;
  if (!isOffline()) {
    const cnt = {
      sid: session.id,
      appid: state.id ?? '',
      par: name,
      ...(old === undefined ? {} : { old }),
      new: value,
    };
    host.send({ type: 'chpar', cnt });
    return;
  }
  store(name, value);
  session.setCookie('app_params', JSON.stringify(state.params), { exdays: 100_000 });
  session.fireParameterChange(name, old, value);
}

function store(name: string, value: string | undefined): void {
  state.params = { ...state.params, [name]: value! };
}

/** The launcher has changed a parameter, and keeps it itself. */
export function handleChangedAppParamOffline(session: Session, change: Change): void {
  const { par, new: value, old = getParameter(par) } = change;
  if (old === value) return;
  store(par, value);
  session.fireParameterChange(par, old, value);
}

/** What follows a changed parameter: the framework's own switch a service, all others are the app's. */
export function fireParameterChange(
  session: Session,
  name: string,
  old: string | undefined,
  value: string | undefined,
): void {
  switch (name) {
    case 'syncServerUrl':
      return moveService(session.sync, value);
    case 'analyticsServerUrl':
      return moveService(session.analytics, value);
    case 'enableDtt':
      return followLive(session, value);
    case 'enableDttTrace':
      session.dttobj.enableDttTrace = value === 'true';
      return;
    case 'logDttQueries':
    case 'filterDttTrace':
      return; // the trace reads them when it needs them
    default:
      session.onParameterChange(name, old, value);
  }
}

function moveService(service: { enabled: boolean; serverUrl: string }, address: string | undefined): void {
  if (!service.enabled) return;
  service.enabled = false;
  service.serverUrl = address ?? '';
  service.enabled = true;
}

/** A debugger asks to follow one session live, or has stopped doing so. */
function followLive(session: Session, sid: string | undefined): void {
  const trace = session.dttobj;
  trace.appid = state.info?.id;
  if (sid === session.id) {
    if (trace.traceEnabled) {
      trace.traceWasEnabled = true;
      trace.traceEnabled = false;
      trace.sendTraceFile();
      trace.addItem('', logItem, '', ['*** start live debug session ***']);
    } else trace.enabled = true;
    trace.fullTrace = trace.enabled;
  } else if (!sid) {
    if (trace.traceWasEnabled) {
      trace.traceWasEnabled = false;
      trace.traceEnabled = true;
    } else if (!trace.traceEnabled) trace.enabled = false;
  }
}
