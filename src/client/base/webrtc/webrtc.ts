/*
 * Runs a video call as a widget with a small picture over a large one. At the start it settles on
 * one of two ways: old platforms get a NativeWebRTC that passes everything to the shell, others a
 * Peer that signals and connects in the page. There, startCall first waits for camera and
 * microphone, then answers or calls, and the handlers set by follow bring the other side's stream
 * or the end of the call back in. The fields call, media and localStream are shared by these
 * steps, and since they can change while the user is being asked, they are compared again after
 * each such wait.
 */
import type { LocalVideo, WebRTC as Properties } from '../../../shared/widgets/base/webrtc.ts';
import type { UiEvent } from '../../../shared/wire/ui-event.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../../runtime/element/element.ts';
import type { MainFrame } from '../../runtime/frame/main-frame.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { takeEvent } from '../../ui/events.ts';
import { owned } from '../../runtime/element/owned.ts';
import { changeOf, eventOf } from '../../ui/report.ts';
import type { Call } from './call.ts';
import { openPopup, type PopupSettings } from './call-popup.ts';
import { marginsOf, readPlace, usualPlace, type LocalPlace } from './local-picture.ts';
import { NativeWebRTC, needsShell } from './native-webrtc.ts';
import { Peer } from './peer.ts';
import { peerOptions } from './settings.ts';

const properties: PropertyTable<WebRTC, Properties> = {
  localVideo(widget, settings) {
    widget.setLocalVideo(settings ?? {});
  },
  sendAudio(widget, on) {
    widget.audio = on;
    widget.native?.set({ audio: on });
    widget.turn('audio', on);
  },
  sendVideo(widget, on) {
    widget.video = on;
    widget.native?.set({ video: on });
    // This hides or shows just the user's own view; turn below acts on what the other side gets.
    widget.localPicture.style.display = on ? 'block' : 'none';
    widget.turn('video', on);
  },
  peerId(widget, id) {
    // A new id starts no call by itself; startCall reads it the next time.
    widget.remoteId = id;
    widget.native?.set({ remoteId: id });
  },
  autoRespond(widget, on) {
    widget.autoRespond = on;
    widget.native?.set({ autoRespond: on });
  },
};

const ownEvents = ['onChange', 'onIncomingCall', 'onError', 'onStartCall', 'onEndCall'] as const;

/**
 * A video call between two clients: an element of a screen, or the popup in which the clients of a shared session talk. The
 * latter belongs to no screen.
 */
export class WebRTC extends Element {
  declare audio: boolean;
  declare video: boolean;
  declare autoRespond: boolean;
  /** Whom to call. */
  declare remoteId?: string;
  /** What the screen listens to; unset when that is nothing at all, and nobody can call it then. */
  declare heard?: Set<string>;
  declare localPicture: HTMLElement;
  declare remotePicture: HTMLElement;
  declare place: LocalPlace;
  /**
   * After realize exactly one of peer and native is set, so code that has ruled out native may use
   * peer without a check.
   */
  declare peer?: Peer;
  declare native?: NativeWebRTC;
  /** The call that waits for an answer or runs. */
  declare call?: Call | undefined;
  /** The own sound and picture, once the user has allowed them. */
  declare media?: Promise<MediaStream | undefined> | undefined;
  declare localStream?: MediaStream | undefined;
  /** The popup of a shared session's call, with its settings. */
  declare popupStyle?: PopupSettings;
  declare dialog?: HTMLElement;

  override build(definition: WidgetDefinition): void {
    this.realize();
    this.create(this.domObj, definition);
    // Sent once more after the properties are applied, so that the shell gets the final position
    // and style.
    this.native?.updateDOM();
  }
  override buildAlone(definition: WidgetDefinition): void {
    this.realize();
    this.updateElement(definition);
  }

  /**
   * Sets the defaults and builds the pictures before any property is applied, since the property
   * handlers write to both. With the shell, plain div elements merely keep the places free.
   */
  private realize(): void {
    const isNative = needsShell(Client.mainFrame.device);
    const picture = (width: number): HTMLElement => {
      const node = document.createElement(isNative ? 'div' : 'video');
      node.style.width = `${width}%`;
      return node;
    };
    this.audio = this.video = true;
    this.autoRespond = false;
    this.place = usualPlace;
    this.domObj = document.createElement('div');
    this.domObj.style.position = 'relative';
    this.localPicture = picture(25);
    this.remotePicture = picture(100);
    this.remotePicture.style.height = '100%';
    this.domObj.append(this.localPicture, this.remotePicture);
    const options = peerOptions();
    if (isNative) {
      this.native = new NativeWebRTC(this);
      this.native.init(options);
      return;
    }
    this.peer = new Peer(options.config);
    owned(this, () => this.peer!.close());
    this.placeLocal();
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }

  // ---- What the server side hears ----

  override attachEvents(names: string[] = []): void {
    this.native?.attachEvents([...names]);
    // With no names, heard stays unset and the peer gets no handlers, so its id is not reported
    // from here.
    if (!names.length) return;
    this.heard = new Set(ownEvents.filter((name) => takeEvent(names, name)));
    if (this.peer) {
      Object.assign(this.peer.events, {
        open: (id: string) => this.onPeerOpen(id),
        call: (call: Call) => this.onIncomingCall(call),
        error: (type: string) => this.tell('onError', type),
      });
    }
    super.attachEvents(names);
  }

  tell(id: string, content: unknown): void {
    if (this.heard?.has(id)) Client.mainFrame.sendEvents([eventOf(this, id, content)]);
  }

  onPeerOpen(id: string): void {
    if (!this.heard) return;
    // The id is reported even when nobody listens to onChange; that event just comes on top.
    const events: UiEvent[] = [changeOf(this, 'peerId', id)];
    if (this.heard.has('onChange')) events.push(eventOf(this, 'onChange', {}));
    Client.mainFrame.sendEvents(events);
  }

  private onIncomingCall(call: Call): void {
    // A call that still waits for an answer counts as busy too. The new one has no handlers yet,
    // so closing it leaves the current call alone.
    if (this.call) return call.close(); // busy
    this.follow(call);
    this.tell('onIncomingCall', {});
    if (this.autoRespond) this.startCall();
  }

  // ---- The call ----

  /** Answers the call that waits, or calls. */
  startCall(): void {
    if (this.native) return this.native.startCall();
    const { call, remoteId } = this;
    // A waiting call goes first. Otherwise it calls only if remoteId is not the current call's
    // peer: with a call to "a" running, "a" does nothing, while "b" calls b and then drops a.
    if (call && !call.isAnswered) void this.answer(call);
    else if (remoteId && call?.peer !== remoteId) void this.callPeer(remoteId);
  }

  private async answer(call: Call): Promise<void> {
    const stream = await this.openMedia();
    if (call.isAnswered) return; // asked twice while the user made up his mind
    // Without a stream a call outside the popup goes on waiting. As openMedia forgets a refusal,
    // another startCall asks the user again.
    if (stream) call.answer(stream);
    else if (this.popupStyle) call.close(); // nobody else would answer it later
  }

  private async callPeer(id: string): Promise<void> {
    const stream = await this.openMedia();
    const { call } = this;
    if (!stream || call?.peer === id) return;
    // The new call must become the current one before the old is closed. Otherwise onClose would
    // take the old one for current and could reach endCall, which stops the media and hangs up the
    // new call as well.
    this.follow(this.peer!.call(id, stream));
    call?.close(); // that peer has come back under another id
  }

  /** Makes it the current call. */
  follow(call: Call): void {
    this.call = call;
    call.events.stream = () => this.onStream(call);
    call.events.close = () => this.onClose(call);
    call.events.error = (type) => this.tell('onError', type);
  }

  private onStream(call: Call): void {
    this.call = call;
    this.tell('onStartCall', {});
    show(this.remotePicture, call.stream!);
    if (this.video) this.localPicture.style.display = 'block';
    if (this.dialog) this.dialog.style.display = 'flex';
  }

  private onClose(call: Call): void {
    if (call !== this.call) return;
    // The call that has ended is already gone from the peer's map when this runs, so it can't be
    // found here. Of the others, the latest one with a stream takes over.
    const other = [...this.peer!.calls.values()].findLast(({ stream }) => stream);
    if (other) this.onStream(other); // the owner of a session may talk with several guests
    else this.endCall();
  }

  endCall(): void {
    if (this.native) return this.native.endCall();
    const { call } = this;
    // Cleared before the calls are closed: each close comes back through onClose, which then
    // returns at once instead of ending everything again.
    this.call = undefined;
    this.closeMedia();
    for (const open of [...this.peer!.calls.values()]) open.close();
    // A second endCall, or one without a current call, reports nothing.
    if (call) this.tell('onEndCall', {});
  }

  /** A picture that has moved to another place of the page stands still until it is shown anew. */
  restoreCall(): void {
    for (const picture of [this.localPicture, this.remotePicture]) {
      const { srcObject } = picture as HTMLVideoElement;
      if (srcObject) show(picture, srcObject as MediaStream);
    }
  }

  selectAudioOutput(output: string): void {
    this.native?.set({ audioOutput: output });
  }

  // ---- Camera and microphone ----

  /** Asks for them once a call. Nothing comes when the user refuses, or when the call ends before he answers. */
  private openMedia(): Promise<MediaStream | undefined> {
    if (this.media) return this.media;
    const asked = this.ask({ audio: this.audio, video: this.video }).then((stream) => {
      // closeMedia has cleared the field, or a later request has replaced it, so this stream comes
      // too late. It is stopped, or the camera would stay on with nobody to turn it off.
      if (this.media !== asked) {
        stop(stream);
        return undefined;
      }
      if (stream) this.showLocal(stream);
      else this.media = undefined;
      return stream;
    });
    return (this.media = asked);
  }

  private async ask(kinds: { audio?: boolean; video?: boolean }): Promise<MediaStream | undefined> {
    // getUserMedia rejects a request for neither kind; an empty stream still lets the call run and
    // receive.
    if (!kinds.audio && !kinds.video) return new MediaStream();
    const { mediaDevices } = navigator as { mediaDevices?: MediaDevices }; // pages without a safe connection have none
    if (!mediaDevices) {
      this.tell('onError', 'GetUserMedia not supported by your browser');
      return undefined;
    }
    // Failures end here as undefined, so callers test for a stream and need no catch.
    try {
      return await mediaDevices.getUserMedia(kinds);
    } catch (error) {
      console.warn('No camera or microphone:', error);
      this.tell('onError', 'Error on audio/video access');
      return undefined;
    }
  }

  private showLocal(stream: MediaStream): void {
    this.localStream = stream;
    if (this.popupStyle) this.dialog ??= openPopup(this, this.popupStyle);
    const picture = this.localPicture as HTMLVideoElement;
    // Muted, or the user would hear himself.
    picture.muted = true;
    picture.volume = 0;
    show(picture, stream);
  }

  private closeMedia(): void {
    stop(this.localStream);
    this.media = this.localStream = undefined;
    this.localPicture.style.display = 'none';
    for (const picture of [this.localPicture, this.remotePicture] as HTMLVideoElement[])
      picture.srcObject = null;
  }

  /** Sends sound or picture during a call, or stops that. */
  turn(kind: 'audio' | 'video', on: boolean): void {
    const { localStream, call } = this;
    // Before there is a stream nothing has to be done, as openMedia reads the audio and video
    // fields when it asks.
    if (!localStream || !call) return;
    const track = localStream.getTracks().find((known) => known.kind === kind);
    // The track is disabled, not stopped, so it can come back without asking the user again.
    if (track) track.enabled = on;
    else if (on) void this.addTrack(kind, localStream);
  }

  private async addTrack(kind: 'audio' | 'video', localStream: MediaStream): Promise<void> {
    const stream = await this.ask({ [kind]: true });
    // The call may have ended during the question, and a new one may have brought another stream.
    if (this.localStream !== localStream) return stop(stream);
    for (const track of stream?.getTracks() ?? []) localStream.addTrack(track);
    for (const call of this.peer!.calls.values()) await call.send(localStream);
  }

  // ---- The pictures ----

  setLocalVideo(settings: LocalVideo): void {
    // With the shell, what a setting omits keeps its last value; in the page it falls back to the
    // usual place. After a width of 20%, a setting with just a position gives 20% there and 25%
    // here.
    this.place = readPlace(settings, this.native ? this.place : usualPlace);
    if (this.native) return this.native.updateDOM();
    this.placeLocal();
    const { style } = this.localPicture;
    if (settings.style) Object.assign(style, { display: 'none' }, settings.style);
  }

  private placeLocal(): void {
    const { left, top } = marginsOf(this.place);
    const width = `${this.place.width}%`;
    // A percentage in marginTop counts from the width of the surrounding block, not its height,
    // which is why marginsOf scales the top by the picture's shape. The usual place gives left 75%
    // and marginTop 56.25%.
    const place = { position: 'absolute', zIndex: '1', width, left: `${left}%`, marginTop: `${top}%` };
    Object.assign(this.localPicture.style, place);
  }

  // ---- The popup of a shared session ----

  prepareMultiClientPopup(_frame: MainFrame, settings?: PopupSettings): void {
    this.popupStyle = settings ?? {};
    if (!this.peer) return;
    this.peer.events.open = (value) => {
      // Guests keep their ids to themselves; the owner's is the one that gets announced.
      if (Client.clientType !== 'owner') return;
      const content = { name: 'ownerPeerId', value, clid: Client.id };
      Client.mainFrame.sendEvents([{ id: 'chgProp', content }]);
    };
    // Unlike onIncomingCall, this turns nobody away as busy, so several guests can be connected at
    // once.
    this.peer.events.call = (call) => {
      this.follow(call);
      void this.answer(call);
    };
  }

  /** The end of the popup is that of the widget: nobody else knows it. */
  removePopup(): void {
    this.dialog?.remove();
    for (const release of [...(this.releases ?? [])]) release();
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    // Emptied first, so that the endCall below no longer reports onEndCall for a widget that is
    // going away.
    this.heard?.clear();
    if (this.native) this.native.close();
    else this.endCall();
    super.close(firstLevel, triggerAnimation);
  }
}
publish({ WebRTC });

function show(picture: HTMLElement, stream: MediaStream): void {
  const video = picture as HTMLVideoElement;
  video.autoplay = true;
  // Without this, iPhones would play the video in full screen instead of in its place.
  video.playsInline = true;
  video.srcObject = stream;
}

const stop = (stream: MediaStream | undefined): void => stream?.getTracks().forEach((track) => track.stop());
