import { invoke } from '../../../shared/waiting-methods.ts';
import type { RequestInfo } from '../../../shared/wire/request-info.ts';
import { failureOf, log } from '../process/log.ts';
import { later } from '../process/turns.ts';
import { state } from '../process/state.ts';
import type { AppRequest } from '../services.ts';
import type { Addressable, Session } from '../session/session.ts';
import { reportToRecorder } from '../session/test-mode.ts';
import { takesFiles } from './events.ts';

/** Answers uploads and the app's own REST requests. The answer leaves first, the handlers of uploads run after it. */
export function serveRest(session: Session, request: RequestInfo): void {
  try {
    const files = (request.files ?? []).map(({ path, type, publicUrl, originalName }) => {
      const file = state.fs?.file(path, type, publicUrl) ?? {
        path,
        type,
        _publicUrl: publicUrl,
        encoding: null,
      };
      return Object.assign(file, { originalName });
    });
    const { query = {}, body } = request;
    if (query['msgType'] === 'feedback') session.feedbackCommand(body);
    else if (query['msgType']) answerUpload(session, receive(session, query, files));
    else runCommand(session, { ...request, files: files as AppRequest['files'] });
  } catch (error) {
    session.dttobj.addException('', error);
    reportToRecorder(session, error);
    answerFailure(session, error);
  }
}

/** Answers a request that has failed, unless it has its answer: a second one would go to the next request. */
export function answerFailure(session: Session, error: unknown): void {
  if (session.responseDue) session.sendResponse(500, failureOf(error).message);
}

/** What comes of files that somebody has sent. */
export interface Receipt {
  code: number;
  text?: string;
  taken: boolean;
  /** Hands them to whoever waits for them. */
  deliver?: () => void;
}

/** The host answers when nobody else does. */
function answerUpload(session: Session, receipt: Receipt | undefined): void {
  if (!receipt) return;
  const { code, text, taken, deliver } = receipt;
  session.sendResponse(code, text, { taken });
  if (deliver) later(session, deliver);
}

/** Files stay only when something in the running session waits for them: anybody can send some, and open a session. */
export function receive(
  session: Session,
  { msgType, objId }: Readonly<Record<string, string>>,
  files: readonly object[],
): Receipt | undefined {
  switch (msgType) {
    case 'device-camera': {
      const { device } = session;
      if (!device.awaitsPicture || files.length !== 1) return { code: 200, taken: false };
      device.awaitsPicture = false;
      return { code: 200, taken: true, deliver: () => device.camera?.onUpload?.(files[0]) };
    }
    case 'signature-pad':
    case 'input-upload': {
      const element = objId === undefined ? undefined : session.eleMap[objId];
      const taken = typeof element?.['onUpload'] === 'function' && takesFiles(element);
      return { code: 200, taken, ...(taken && { deliver: () => element['onUpload'](files) as void }) };
    }
    case 'dropzone':
      return stored(files, Object.values(session.eleMap).some(isDropZone));
    case 'feedback-screenshot':
      return stored(files, session.feedback.enabled && files.every(isPicture));
  }
  return undefined;
}

const isDropZone = (element: Addressable): boolean => element['class'] === 'DropZone' && takesFiles(element);

const isPicture = ({ path }: { path?: string }): boolean => /\.(?:jpe?g|png|webp)$/i.test(path ?? '');

const stored = (files: readonly object[], taken: boolean): Receipt =>
  taken
    ? { code: 200, text: JSON.stringify(files), taken }
    : { code: 403, text: 'Nobody waits for these files.', taken };

function runCommand(session: Session, request: AppRequest): void {
  invoke(session, 'onCommand', [request], (_, error) => {
    if (!error) return;
    const { message, stack } = failureOf(error);
    log('WARN', `App REST exception: ${message}`, 'App.processAppMessage', { sid: session.id, stack });
    answerFailure(session, error);
  });
}
