import { callRequirements } from '../../../shared/widgets/requirements.ts';
import { Client } from '../namespace.ts';
import { settings as page } from '../settings.ts';
import type { MainFrame } from './main-frame.ts';

/** The clients of a shared session: the first is its owner, the others are guests, and they can call each other. */

/** What the server side has set for the clients of the session. */
export interface ClientProperties {
  settings: {
    clientRole?: string;
    /** Letters: "a" sends sound, "v" the picture. */
    ownerStream?: string;
    guestStream?: string;
    ownerPeerId?: string;
    webRTCsettings?: unknown;
  };
  client: 'owner' | 'guest';
}

export interface StreamSettings {
  sendVideo: boolean;
  sendAudio: boolean;
}

/** The call widget, which comes with scripts of its own. */
export interface CallWidget {
  readonly dialog?: HTMLElement;
  prepareMultiClientPopup(frame: MainFrame, style: unknown): void;
  updateElement(set: { peerId: string }): void;
  startCall(): void;
  endCall(): void;
  removePopup(): void;
  restoreCall(clientType: string | undefined): void;
}

type CallClass = new (settings: StreamSettings) => CallWidget;

/**
 * Tells this client its role, once for the life of the page, and lets it call. The owner hears it again when guests come after
 * the last one has left and taken the call with him.
 */
export function setClientProperties(frame: MainFrame, { settings, client }: ClientProperties): void {
  if (!frame.loadRequirements(callRequirements)) return;
  if (Client.clientType && (Client.clientType !== client || frame.rtc)) return;
  Client.clientType = client;
  if (client === 'guest' && settings.clientRole) Client.clientRole = settings.clientRole;
  const stream = (client === 'guest' ? settings.guestStream : settings.ownerStream) ?? '';
  const sendVideo = stream.includes('v');
  const sendAudio = stream.includes('a');
  if (!sendVideo && !sendAudio) return;
  frame.createWebRTC({ sendVideo, sendAudio }, settings.webRTCsettings);
  if (settings.ownerPeerId) frame.callOwner(settings.ownerPeerId);
}

export function createWebRTC(frame: MainFrame, stream: StreamSettings, style: unknown): void {
  const Call = Client['WebRTC'] as CallClass | undefined;
  if (!Call) {
    console.warn('No calls: the scripts of the call widget did not load');
    return;
  }
  frame.rtc = new Call(stream);
  frame.rtc.prepareMultiClientPopup(frame, style);
}

export function callOwner({ rtc }: MainFrame, peerId: string): void {
  if (!rtc || Client.clientType === 'owner') return;
  rtc.updateElement({ peerId });
  rtc.startCall();
}

/** The owner has ended the call: guests leave the app with it. */
export function closeGuest(frame: MainFrame): void {
  if (!frame.rtc) return;
  endCall(frame);
  if (Client.clientType === 'guest') location.href = page.exitAddress;
}

/** The last guest has left. */
export function closeOwnerRtc(frame: MainFrame): void {
  if (Client.clientType === 'owner') endCall(frame);
}

function endCall(frame: MainFrame): void {
  frame.rtc?.endCall();
  frame.rtc?.removePopup();
  delete frame.rtc;
}

export function restoreCall({ rtc }: MainFrame): void {
  rtc?.restoreCall(Client.clientType);
}

/** Moves the call's popup into an element of the page. */
export function setWebRTCProperties(frame: MainFrame, properties?: { parent?: string }): void {
  const { rtc, rtcParent } = frame;
  const parent = properties?.parent;
  if (!parent || parent === rtcParent) return;
  const place = document.getElementById(parent);
  if (!place || !rtc?.dialog) return;
  place.append(rtc.dialog);
  rtc.dialog.classList.replace('rtc-popup-default', 'rtc-popup-custom');
  if (rtcParent) frame.restoreCall();
  frame.rtcParent = parent;
}

export function setPhDevice({ device }: { device?: unknown }): void {
  Client['phDeviceConnected'] = device || '';
}
