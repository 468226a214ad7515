import { appContainer, Client } from '../../runtime/namespace.ts';
import { settings as page } from '../../runtime/settings.ts';
import { drawIcon } from '../../ui/icon-source.ts';
import { addLook } from '../../ui/look.ts';
import { listen } from '../../runtime/element/owned.ts';
import { words } from '../../runtime/words.ts';
import { actAsButton } from '../../ui/reach.ts';
import type { WebRTC } from './webrtc.ts';

/** What the app may say of the popup. Looks are class names, style declarations, or a record of styles as JSON text. */
export interface PopupSettings {
  /** The element that holds it. */
  parent?: string;
  style?: {
    popup?: string;
    localVideo?: string;
    remoteVideo?: string;
    videosContainer?: string;
    toolbar?: string;
  };
}

function box(name: string): HTMLElement {
  const node = document.createElement('div');
  node.className = name;
  return node;
}

/** Puts the call of a shared session into a popup with its buttons. It shows once somebody is there to talk to. */
export function openPopup(widget: WebRTC, { parent, style = {} }: PopupSettings): HTMLElement {
  const { domObj, localPicture, remotePicture } = widget;
  const place = parent ? document.getElementById(parent) : null;
  const popup = box(place ? 'rtc-popup-custom' : 'rtc-popup-default');
  const inner = box('dialog-int');
  const controls = box('rtc-controls-box');
  controls.append(
    toggle(widget, 'video', 'video-camera'),
    toggle(widget, 'audio', 'mic'),
    button('cross', words.close, () => leave(widget)),
  );
  inner.append(domObj, controls);
  popup.append(inner);
  (place ?? appContainer()).append(popup);
  if (place) {
    remotePicture.style.height = `${Math.min(place.clientHeight, place.clientWidth) - 30}px`;
  } else remotePicture.style.width = '100%';
  const looks = [
    [popup, style.popup],
    [localPicture, style.localVideo],
    [remotePicture, style.remoteVideo],
    [inner, style.videosContainer],
    [controls, style.toolbar],
  ] as const;
  for (const [node, look] of looks) if (look) applyLook(node, look);
  listen(widget, window, 'pagehide', sayGoodbye);
  return popup;
}

function applyLook(node: HTMLElement, look: string): void {
  try {
    Object.assign(node.style, JSON.parse(look));
  } catch {
    addLook(node, look); // no record
  }
}

function button(symbol: string, label: string, press: () => void): HTMLElement {
  const icon = drawIcon(`svg:${symbol}`, 'rtc-icon') as HTMLElement;
  icon.removeAttribute('aria-hidden');
  icon.setAttribute('aria-label', label);
  actAsButton(icon);
  icon.addEventListener('click', press);
  return icon;
}

function toggle(widget: WebRTC, kind: 'video' | 'audio', symbol: string): HTMLElement {
  const [label, property] = kind === 'video' ? [words.video, 'sendVideo'] : [words.audio, 'sendAudio'];
  const icon = button(symbol, label!, () => {
    widget.updateElement({ [property!]: !widget[kind] });
    mark();
  });
  const mark = (): void => {
    icon.classList.toggle('rtc-icon-selected', !widget[kind]);
    icon.setAttribute('aria-pressed', String(widget[kind]));
  };
  mark();
  return icon;
}

/** The owner's end is that of all guests, who then leave the app. */
function sayGoodbye(): void {
  const id = Client.clientType === 'owner' ? 'closeAllGuests' : 'onDisconnectingGuest';
  Client.mainFrame.sendEvents([{ id }]);
}

function leave(widget: WebRTC): void {
  sayGoodbye();
  if (Client.clientType === 'owner') return; // the server side answers with the end of the call
  widget.endCall();
  widget.removePopup();
  location.href = page.exitAddress;
}
