import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, vi } from 'vitest';
import type { FileSystem } from '../../src/server/core/services.ts';
import { state } from '../../src/server/core/process/state.ts';
import { Session } from '../../src/server/core/session/session.ts';
import { Analytics } from '../../src/server/diagnostics/analytics/analytics.ts';
import { Feedback } from '../../src/server/diagnostics/feedback/feedback.ts';
import { DTT } from '../../src/server/diagnostics/trace/dtt.ts';
import { fileWork } from '../../src/server/diagnostics/trace/file-work.ts';
import { NodeDriver } from '../../src/server/fs/node/node-driver.ts';
import { startProcess } from '../setup/session.ts';

export interface Recorded extends Session {
  dttobj: DTT;
  analytics: Analytics;
  feedback: Feedback;
}

const recorded: Recorded[] = [];

/** A session that records, though the process of the tests gives others' sessions nothing of the kind. */
export function recordedSession(name?: string, id = `recorded${recorded.length}`): Recorded {
  const session = new Session(id) as Recorded;
  session.dttobj = new DTT(session);
  session.dttobj.started = new Date();
  session.analytics = new Analytics(session);
  session.feedback = new Feedback(session);
  if (name) session.sessionName = name;
  recorded.push(session);
  return session;
}

/** Waits until a check of what is done in the background holds, also on a busy machine. */
export const eventually = <T>(check: () => T): Promise<T> => vi.waitFor(check);

/** Makes the test file an app process with a disk of its own, and leaves nothing of it to the next. Gives the app's folder. */
export function useProcess(): string {
  const root = mkdtempSync(path.join(os.tmpdir(), 'diagnostics-'));
  const output = { log: console.log, warn: console.warn, error: console.error };
  beforeAll(() => {
    startProcess();
    mkdirSync(path.join(root, 'files/private/log'), { recursive: true });
    state.fs = new NodeDriver({ rootPath: root }) as unknown as FileSystem;
    state.info = { id: 'app', buildVersion: '1@test' };
  });
  afterAll(async () => {
    for (const { dttobj, analytics } of recorded) dttobj.enabled = analytics.enabled = false;
    await fileWork.run(() => {}); // what is being written
    for (const id of Object.keys(state.sessionMap)) delete state.sessionMap[id];
    delete state.fs;
    delete state.info;
    state.params = {};
    Object.assign(console, output);
    rmSync(root, { recursive: true });
  });
  return root;
}
