import { invoke } from '../../../shared/waiting-methods.ts';
import type { RequestInfo } from '../../../shared/wire/request-info.ts';
import { failureOf, log } from '../process/log.ts';
import { later } from '../process/turns.ts';
import type { Addressable, Session } from '../session/session.ts';
import { reportToRecorder } from '../session/test-mode.ts';
import { takesFiles } from './events.ts';

/** Answers uploads and the app's own REST requests. The answer leaves first, the handlers of uploads run after it. */
export function serveRest(session: Session, request: RequestInfo): void {
  session.responseDue = true;
  try {
    const files = (request.files ?? []).map(({ path, type, publicUrl, originalName }) => {
      const file = session.fs?.file(path, type, publicUrl) ?? {
        path,
        type,
        _publicUrl: publicUrl,
        encoding: null,
      };
      return Object.assign(file, { originalName });
    });
    const { msgType, objId } = request.query ?? {};
    if (msgType) route(session, msgType, objId, files, request.body);
    else runCommand(session, { ...request, files: files as never });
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

/** Files stay only when something in the running session waits for them: anybody can send some, and open a session. */
function route(
  session: Session,
  msgType: string,
  objId: string | undefined,
  files: object[],
  body: unknown,
): void {
  switch (msgType) {
    case 'device-camera': {
      const { device } = session;
      const taken = device.awaitsPicture === true && files.length === 1;
      if (taken) device.awaitsPicture = false;
      session.sendResponse(200, undefined, { taken });
      if (taken) later(session, () => device.camera?.onUpload?.(files[0]));
      return;
    }
    case 'signature-pad':
    case 'input-upload': {
      const element = objId === undefined ? undefined : session.eleMap[objId];
      const taken = typeof element?.['onUpload'] === 'function' && takesFiles(element);
      session.sendResponse(200, undefined, { taken });
      if (taken) later(session, () => element!['onUpload'](files) as void);
      return;
    }
    case 'dropzone':
      return store(session, files, Object.values(session.eleMap).some(isDropZone));
    case 'feedback-screenshot':
      return store(session, files, session.feedback.enabled && files.every(isPicture));
    case 'feedback':
      return session.feedbackCommand(body);
    default: // the host answers when nobody else does
  }
}

const isDropZone = (element: Addressable): boolean => element['class'] === 'DropZone' && takesFiles(element);

const isPicture = ({ path }: { path?: string }): boolean => /\.(?:jpe?g|png|webp)$/i.test(path ?? '');

function store(session: Session, files: object[], taken: boolean): void {
  if (taken) session.sendResponse(200, JSON.stringify(files), { taken });
  else session.sendResponse(403, 'Nobody waits for these files.');
}

function runCommand(session: Session, request: RequestInfo): void {
  invoke(session, 'onCommand', [request], (_, error) => {
    if (!error) return;
    const { message, stack } = failureOf(error);
    log('WARN', `App REST exception: ${message}`, 'App.processAppMessage', { sid: session.id, stack });
    answerFailure(session, error);
  });
}
