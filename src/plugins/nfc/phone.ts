import { toHex } from '../../shared/bytes.ts';
import { bridges, type Commands } from '../../shared/bridge/phone.ts';
import { phone, type PhoneHost } from '../../web/phone/host.ts';
import type { NfcTag } from '../../web/phone/services.ts';
import { follow } from '../follow.ts';
import { succeeds } from '../outcome.ts';
import { stepsOf, type TagOptions, type TagStep } from './tag-steps.ts';
import { textOf, textRecord } from './text-record.ts';

/** Tags that come near the phone. An app hears of them, and may have the next one erased, written or locked. */

type Nfc = NonNullable<PhoneHost['nfc']>;

/** How many apps listen. They share the phone's one reading session. */
let listeners = 0;
/** A tag goes through its steps. Whatever is reported meanwhile starts none: it may be the same tag. */
let isBusy = false;

/** Nobody waits for this; without a session there is nothing to end. */
const endSession = (): unknown => !listeners && phone.nfc && succeeds(phone.nfc.invalidateSession());

const recordOf = ({ id, ndefMessage, ...tag }: NfcTag, eventType: string): object => ({
  ...tag,
  eventType,
  ...(id && { id: toHex(Uint8Array.from(id)) }),
  ...(ndefMessage && {
    ndefMessage,
    textMessage: ndefMessage.filter(({ tnf }) => tnf === 1).map(textOf),
  }),
});

async function take(nfc: Nfc, step: TagStep, tag: NfcTag | undefined): Promise<string> {
  if (step.do === 'erase') {
    await nfc.erase();
    return 'ok-erased';
  }
  if (step.do === 'lock') {
    await nfc.makeReadOnly();
    return 'ok-readonly';
  }
  const kept = (step.keep && tag?.ndefMessage) || [];
  await nfc.write([...kept, textRecord(step.text)]);
  return `ok-wrote:${step.text}`;
}

/** Gives what the last step says. A failure ends them: a tag that was not written must not be locked. */
async function takeAll(nfc: Nfc, steps: TagStep[], tag: NfcTag | undefined): Promise<unknown> {
  let status: unknown;
  isBusy = true;
  try {
    for (const step of steps) status = await take(nfc, step, tag);
  } catch (failure) {
    status = failure;
  } finally {
    isBusy = false;
  }
  return status;
}

const kindOf = (type: unknown, mimeType?: string): 'tag' | 'ndef' | { mimeType: string } | undefined => {
  if (type === 'tag' || type === 'ndef') return type;
  return type === 'mime' && mimeType ? { mimeType } : undefined;
};

const outcomeOf = async (
  operation: 'showSettings' | 'beginSession' | 'invalidateSession',
): Promise<boolean> => (phone.nfc ? succeeds(phone.nfc[operation]()) : false);

const commands = {
  isAvailable: async () => (phone.nfc ? succeeds(phone.nfc.enabled()) : undefined),

  listen({ type, options }: { type?: unknown; options?: TagOptions }, request) {
    const { nfc } = phone;
    if (!nfc) return;
    request.release('watch');
    endSession();
    void succeeds(nfc.beginSession());
    const kind = kindOf(type, options?.mimeType);
    if (!kind) return;
    let steps = stepsOf(options ?? {});
    follow(request, 'Tag', (tell) => {
      listeners++;
      const stop = nfc.listen(kind, (event) => {
        if (!steps.length || isBusy) return tell(event.tag ? recordOf(event.tag, event.type) : event);
        void takeAll(nfc, steps, event.tag).then(tell);
        steps = [];
      });
      return () => {
        listeners--;
        stop();
      };
    });
  },
  unListen(_, request) {
    request.release('watch');
    endSession();
  },

  showSettings: () => outcomeOf('showSettings'),
  beginSession: () => outcomeOf('beginSession'),
  invalidateSession: () => outcomeOf('invalidateSession'),
} satisfies Commands<'nfc'>;
bridges['Nfc'] = { commands, stopApp: () => void endSession() };
