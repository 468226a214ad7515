import type { CallSignal } from '../../../shared/wire/call-signal.ts';

type Message = CallSignal extends infer S ? (S extends unknown ? Omit<S, 'call'> : never) : never;

/** The way to the other side, and to whoever keeps the call. */
interface Line {
  send(message: Message): void;
  ended(): void;
}

export interface CallEvents {
  /** The other side's sound and picture. */
  stream?: (stream: MediaStream) => void;
  /** Either side has hung up, or the connection is lost for good. */
  close?: () => void;
  error?: (type: string) => void;
}

const kinds = ['audio', 'video'] as const;

/** A call between this browser and another. */
export class Call {
  readonly peer: string;
  readonly events: CallEvents = {};
  /** False for a call that comes in, until it is taken. */
  isAnswered = false;
  /** What the other side sends, once the call runs. */
  stream: MediaStream | undefined;
  private readonly connection: RTCPeerConnection;
  private readonly line: Line;
  /** Messages are worked off one after another. */
  private work: Promise<void> = Promise.resolve();
  private ended = false;

  constructor(peer: string, configuration: RTCConfiguration, line: Line) {
    this.peer = peer;
    this.line = line;
    this.connection = new RTCPeerConnection(configuration);
    this.connection.onicecandidate = ({ candidate }) => {
      if (candidate) line.send({ candidate: candidate.toJSON() as Record<string, unknown> });
    };
    this.connection.onconnectionstatechange = () => {
      if (this.connection.connectionState !== 'failed') return;
      this.events.error?.('connection-failed');
      this.close();
    };
  }

  offer(stream: MediaStream): void {
    this.isAnswered = true;
    // Both kinds from the start: what is not sent yet can then be added without arranging everything anew.
    for (const kind of kinds) this.connection.addTransceiver(kind, { direction: 'sendrecv' });
    this.then(async () => {
      await this.send(stream);
      await this.describe();
    });
  }

  /** Takes the call. */
  answer(stream: MediaStream): void {
    this.isAnswered = true;
    this.then(async () => {
      for (const transceiver of this.connection.getTransceivers()) transceiver.direction = 'sendrecv';
      await this.send(stream);
      await this.describe();
      this.run();
    });
  }

  /** Sends the tracks of this stream from now on. */
  async send(stream: MediaStream): Promise<void> {
    for (const { sender, receiver } of this.connection.getTransceivers()) {
      const track = stream.getTracks().find(({ kind }) => kind === receiver.track.kind);
      if (track && sender.track !== track) await sender.replaceTrack(track);
    }
  }

  private async describe(): Promise<void> {
    await this.connection.setLocalDescription();
    const { type, sdp } = this.connection.localDescription!;
    this.line.send({ description: { type, sdp } });
  }

  private run(): void {
    this.stream = new MediaStream(this.connection.getReceivers().map(({ track }) => track));
    this.events.stream?.(this.stream);
  }

  receive(message: Message): void {
    if ('ended' in message) return this.end();
    this.then(async () => {
      if ('candidate' in message) return this.connection.addIceCandidate(message.candidate);
      await this.connection.setRemoteDescription(message.description as RTCSessionDescriptionInit);
      if (message.description.type === 'answer') this.run();
    });
  }

  private then(step: () => Promise<void>): void {
    this.work = this.work
      .then(() => (this.ended ? undefined : step()))
      .catch((error: unknown) => {
        if (this.ended) return;
        console.error('The call failed:', error);
        this.events.error?.('negotiation-failed');
        this.close();
      });
  }

  /** Hangs up. */
  close(): void {
    if (!this.ended) this.line.send({ ended: true });
    this.end();
  }

  /** The other side is gone. */
  end(): void {
    if (this.ended) return;
    this.ended = true;
    this.connection.close();
    this.line.ended();
    this.events.close?.();
  }
}
