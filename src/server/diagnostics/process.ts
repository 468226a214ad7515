import { host } from '../core/host.ts';
import { state } from '../core/process/state.ts';
import type { FS } from '../fs/fs.ts';

/** The process's file system; a page gets it after its session. */
export const processFiles = (): FS | undefined => state.fs as unknown as FS | undefined;

/** True where the app is being designed: its users are no users, and its tickets are the designer's. */
export const isInDesign = (): boolean =>
  state.parentType === 'ide' || Boolean(state.design) || host.mode === 'design';
