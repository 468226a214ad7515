import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { takeEvent } from '../ui/events.ts';
import { listen } from '../runtime/element/owned.ts';
import { changeOf, eventOf } from '../ui/report.ts';

const reports = ['onPlayingChange', 'onSeek', 'onVolumeChange'] as const;

/** Plays a video and tells what the user does with it. What the server has set itself is not told. */
export class Video extends Element {
  declare domObj: HTMLVideoElement;
  declare listened: Set<string>;
  /** Where the server has sent the video; until it is there. */
  declare soughtTime?: number | undefined;
  /** The volume and the mute state that the server knows. */
  declare knownSound: string;

  override build(definition: WidgetDefinition): void {
    const node = document.createElement('video');
    for (const name of ['webkit-playsinline', 'playsinline']) node.setAttribute(name, ''); // or phones fill the screen
    this.listened = new Set();
    this.domObj = node;
    this.knownSound = this.sound();
    const capture = { capture: true };
    for (const type of ['play', 'pause'] as const) {
      listen(this, node, type, (event) => this.reportPlaying(type === 'play', event), capture);
    }
    listen(this, node, 'seeked', (event) => this.reportSeek(event), capture);
    listen(this, node, 'volumechange', (event) => this.reportVolume(event), capture);
    this.create(node, definition);
  }

  override updateElement(set: PropertySet): void {
    this.purgeMyProp(set);
    const { playing, seekTime = set['currentTime'], volume } = set;
    for (const name of ['playing', 'seekTime', 'currentTime']) delete set[name];
    if (volume !== undefined) set['volume'] = Math.min(Math.max(Number(volume) || 0, 0), 1);
    super.updateElement(set); // a new address stops the video, so it comes first
    if ('volume' in set || 'muted' in set) this.knownSound = this.sound();
    const { domObj } = this;
    if (seekTime !== undefined) {
      domObj.currentTime = Number(seekTime) || 0;
      this.soughtTime = domObj.currentTime;
    }
    if (playing === false) domObj.pause();
    else if (playing) {
      domObj.play().catch(({ name }: Error) => {
        if (name === 'NotAllowedError') this.reportPlaying(false); // the page lets only the user start it
      });
    }
  }

  override attachEvents(names?: string[]): void {
    for (const name of reports) if (takeEvent(names, name)) this.listened.add(name);
    super.attachEvents(names);
  }

  private sound(): string {
    const { volume, muted } = this.domObj;
    return `${volume} ${muted}`;
  }

  private report(changes: Record<string, unknown>, id: string, content: unknown): void {
    const events = Object.entries(changes).map(([name, value]) => changeOf(this, name, value));
    if (this.listened.has(id)) events.push(eventOf(this, id, content));
    Client.mainFrame.sendEvents(events);
  }
  private reportPlaying(playing: boolean, event?: Event): void {
    this.report({ playing }, 'onPlayingChange', this.saveEvent(event));
  }
  private reportSeek(event: Event): void {
    const { currentTime: seekTime } = this.domObj;
    const isOwn = Math.abs(seekTime - (this.soughtTime ?? Infinity)) < 1; // it may play on already
    this.soughtTime = undefined;
    if (isOwn) return;
    this.report({ seekTime }, 'onSeek', { ...(this.saveEvent(event) as object), seekTime });
  }
  private reportVolume(event: Event): void {
    if (this.sound() === this.knownSound) return;
    this.knownSound = this.sound();
    const { volume, muted } = this.domObj;
    this.report({ volume, muted }, 'onVolumeChange', this.saveEvent(event));
  }
}
publish({ Video });
