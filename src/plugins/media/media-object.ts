/** The states of a sound, as phones number them. */
export const states = { starting: 1, running: 2, paused: 3, stopped: 4 } as const;
type State = (typeof states)[keyof typeof states];

interface Listeners {
  ready(): void;
  failed(error: unknown): void;
  status(status: { src: string; status: State }): void;
}

/** One sound in a browser: what plays it and what records it. Also one that is only played needs the microphone. */
export class MediaObj {
  readonly src: string;
  readonly audioObj: HTMLAudioElement;
  /** The last recording, and its bytes. */
  blob?: Blob;
  size = 0;
  mediaRecorder?: MediaRecorder;
  private readonly listeners: Listeners;

  constructor(src: string, listeners: Listeners) {
    this.src = src;
    this.listeners = listeners;
    this.audioObj = this.createNode();
    void this.openMicrophone();
  }

  private async openMicrophone(): Promise<void> {
    // Pages without a secure address have no media devices at all.
    const devices = navigator.mediaDevices as MediaDevices | undefined;
    if (!devices) return this.listeners.failed('No supported');
    try {
      this.mediaRecorder = new MediaRecorder(await devices.getUserMedia({ audio: true }));
    } catch (error) {
      console.warn('There is no microphone:', error);
      return this.listeners.failed({ code: 1, message: 'err' });
    }
    this.listeners.ready();
  }

  private createNode(): HTMLAudioElement {
    const audio = new Audio();
    const tell = (event: string, status: State): void =>
      audio.addEventListener(event, () => this.listeners.status({ src: this.src, status }));
    tell('loadstart', states.starting);
    tell('playing', states.running);
    tell('pause', states.paused);
    tell('ended', states.stopped);
    audio.addEventListener('error', () => {
      const { code, message } = audio.error!;
      const isUnknownSource = code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED;
      this.listeners.failed(isUnknownSource ? { code: MediaError.MEDIA_ERR_ABORTED } : { code, message });
    });
    return audio;
  }

  /** The recording, or the address that the app has given. */
  private load(): HTMLAudioElement {
    if (!this.audioObj.src) this.audioObj.src = this.src;
    return this.audioObj;
  }

  play(): void {
    this.load()
      .play()
      .catch((error) => console.warn(`${this.src} does not play:`, error)); // the element tells of its errors itself
  }
  pause(): void {
    this.audioObj.pause();
  }
  stop(): void {
    this.audioObj.pause();
    this.audioObj.currentTime = 0;
    this.listeners.status({ src: this.src, status: states.stopped });
  }
  seekTo(milliseconds: number): void {
    this.audioObj.currentTime = milliseconds / 1000;
  }
  setVolume(volume: number): void {
    this.audioObj.volume = volume;
  }
  /** In seconds; no number while it is not known. */
  getDuration(): number {
    return this.load().duration;
  }
  getCurrentPosition(): number {
    return this.load().currentTime;
  }

  startRecord(): void {
    const recorder = this.mediaRecorder!;
    const chunks: Blob[] = [];
    recorder.ondataavailable = ({ data }) => void chunks.push(data);
    recorder.onstop = () => {
      this.blob = new Blob(chunks, { type: 'audio/ogg; codecs=opus' });
      this.size = this.blob.size;
      this.forgetRecording();
      this.audioObj.src = URL.createObjectURL(this.blob);
    };
    recorder.start();
  }
  pauseRecord(): void {
    this.mediaRecorder!.pause();
  }
  resumeRecord(): void {
    this.mediaRecorder!.resume();
  }
  stopRecord(): void {
    this.mediaRecorder!.stop();
  }

  private forgetRecording(): void {
    if (this.audioObj.src.startsWith('blob:')) URL.revokeObjectURL(this.audioObj.src);
  }
  /** Turns the microphone off. */
  end(): void {
    this.audioObj.pause();
    this.forgetRecording();
    for (const track of this.mediaRecorder?.stream.getTracks() ?? []) track.stop();
  }
}
