import { afterEach, beforeEach, expect, test } from 'vitest';
import type { UiEvent } from '../../../shared/wire/ui-event.ts';
import { Client } from '../namespace.ts';
import { MainFrame } from './main-frame.ts';

let calls: unknown[];
let events: UiEvent[];
let frame: MainFrame;

class Call {
  readonly dialog = document.createElement('div');
  constructor(stream: object) {
    calls.push(stream);
    this.dialog.className = 'rtc-popup-default';
  }
  prepareMultiClientPopup(): void {}
  updateElement({ peerId }: { peerId: string }): void {
    calls.push(peerId);
  }
  startCall = (): void => void calls.push('start');
  endCall = (): void => void calls.push('end');
  removePopup = (): void => this.dialog.remove();
  restoreCall = (who: string): void => void calls.push(`restore ${who}`);
}

beforeEach(() => {
  document.body.innerHTML = '<div id="app-ui"></div>';
  calls = [];
  events = [];
  Client.proxy = { send: (_, sent) => void events.push(...(sent as UiEvent[])) };
  Client['WebRTC'] = Call;
  frame = new MainFrame();
  for (const script of ['objects/base/webrtc', 'objects/base/peer']) frame.requireMap.set(script, 'complete');
});

afterEach(() => {
  for (const name of ['WebRTC', 'feedbackClient', 'clientType', 'clientRole', 'proxy']) delete Client[name];
});

const settings = { clientRole: 'ro', ownerStream: 'a', guestStream: 'av', ownerPeerId: 'p1' };

test('a guest gets its role once and calls the owner; the popup moves into an element that is there', () => {
  frame.setClientProperties({ settings, client: 'guest' });
  frame.setClientProperties({ settings, client: 'owner' });
  expect([Client.clientType, Client.clientRole]).toEqual(['guest', 'ro']);
  frame.setWebRTCProperties({ parent: 'nowhere' });
  frame.setWebRTCProperties({ parent: 'app-ui' });
  expect(document.querySelector('#app-ui > .rtc-popup-custom')).toBeTruthy();
  frame.closeOwnerRtc();
  frame.restoreCall();
  expect(calls).toEqual([{ sendVideo: true, sendAudio: true }, 'p1', 'start', 'restore guest']);
});

test.each([
  ['a', [{ sendVideo: false, sendAudio: true }, 'end']],
  ['', []],
])('an owner with the stream "%s" waits to be called', (ownerStream, expected) => {
  frame.setClientProperties({ settings: { ...settings, ownerStream }, client: 'owner' });
  frame.callOwner('p2');
  frame.closeOwnerRtc();
  frame.closeOwnerRtc();
  expect(calls).toEqual(expected);
});

test('after the last guest has left, the owner can be called by the next one', () => {
  frame.setClientProperties({ settings, client: 'owner' });
  frame.closeOwnerRtc();
  frame.setClientProperties({ settings, client: 'guest' });
  expect(frame.rtc).toBeUndefined();
  frame.setClientProperties({ settings, client: 'owner' });
  expect(frame.rtc).toBeDefined();
});

test('a feedback popup opens as soon as the server has said where tickets go', () => {
  Client['feedbackClient'] = class {
    constructor(state: object) {
      calls.push(state);
    }
    showAddFeedbackPopup = (request: object): void => void calls.push(request);
  };
  frame.showAddFeedbackPopup({ opt: { title: 'T' } });
  expect([events, calls]).toEqual([[{ id: 'isFeedbackEnabled' }], []]);
  frame.isFeedbackEnabledResponse({ enabled: true, serverUrl: 'u' });
  frame.isFeedbackEnabledResponse({ enabled: true, serverUrl: 'u' });
  const state = { enabled: true, serverUrl: 'u', ide: undefined };
  expect(calls).toEqual([state, { opt: { title: 'T' } }, state]);
});
