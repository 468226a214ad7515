import { nextTurn } from '../../../shared/next-turn.ts';
import { shorten, transCmdMap } from '../../../shared/wire/short-keys.ts';
import type { CommandBatch, UiCommand } from '../../../shared/wire/ui-command.ts';
import { host, isOffline } from '../host.ts';
import { log } from '../process/log.ts';
import { forgetLastUpdate } from '../ui/observe/changes.ts';
import type { Session } from './session.ts';

/** What the queue keeps on its session. */
export interface CommandQueue {
  cmdCache: CommandBatch[];
  /** Calls of widget operations, which leave behind everything else. */
  methodCache: CommandBatch[];
  /** The sending is planned. */
  immediateID: boolean;
  CIDR: string | null;
  CIDE: true | null;
}

/** Queues commands for the clients that the session addresses now, and plans their sending for the next turn. */
export function queueCommands(session: Session, commands: UiCommand[], isMethod?: boolean): void {
  if (!isOffline()) session.translate(commands);
  const cache = isMethod ? session.methodCache : session.cmdCache;
  const last = cache.at(-1);
  const { CIDR: cidr, CIDE: cide } = session;
  if (last && last.cidr === cidr && last.cide === cide) last.cmds.push(...commands);
  else cache.push({ cide, cidr, cmds: commands });
  if (host.mode === 'design') session.sendCmdCache();
  else planSending(session);
}

function planSending(session: Session): void {
  if (session.immediateID) return;
  session.immediateID = true;
  nextTurn(() => session.sendCmdCache());
}

/** Puts the short command ids in place of the long ones. */
export function translate(commands: UiCommand[]): void {
  for (const command of commands) if (command.id) command.id = shorten(transCmdMap, command.id);
}

export function sendQueued(session: Session): void {
  session.immediateID = false;
  forgetLastUpdate();
  session.cmdCache.push(...session.methodCache);
  session.methodCache = [];
  if (isOffline() && !session.proxy) {
    log('WARN', 'App.Session.sendCmdCache: No proxy set', 'Session.sendCmdCache');
    return;
  }
  const batches = session.cmdCache;
  session.cmdCache = [];
  try {
    while (batches.length) {
      const { cidr, cide, cmds } = batches.shift()!;
      if (session.proxy) session.proxy.send(session, cmds, cidr);
      else host.send({ type: 'pr', sid: session.id, cidr, cide, content: cmds });
    }
  } finally {
    if (batches.length) {
      session.cmdCache.unshift(...batches); // a batch that can't be sent holds no other up
      planSending(session);
    }
  }
}
