/** Adds seconds to a time that is written as minutes and seconds. */
export function addSeconds(text: string, seconds: number): string {
  const [minutes = 0, rest = 0] = text.split(':').map(Number);
  const total = minutes * 60 + rest + seconds;
  return [Math.floor(total / 60), total % 60].map((part) => String(part).padStart(2, '0')).join(':');
}

const second = 1000;

/** Counts the seconds of a test while it runs. */
export class Clock {
  readonly #node: HTMLElement;
  #timer: number | undefined;
  #lastTick: number | undefined;
  /** How long after the last tick it was halted: the first second after a halt takes as long. */
  #left: number | undefined;

  constructor(node: HTMLElement) {
    this.#node = node;
  }

  start(): void {
    clearTimeout(this.#timer);
    this.#timer = window.setTimeout(() => this.#tick(), this.#left || second);
  }
  stop(): void {
    if (this.#lastTick !== undefined) this.#left = Math.min(Date.now() - this.#lastTick, second);
    clearTimeout(this.#timer);
  }
  #tick(): void {
    this.#lastTick = Date.now();
    this.#left = undefined;
    this.add(1);
    this.start();
  }

  add(seconds: number): void {
    this.#node.textContent = addSeconds(this.#node.textContent ?? '', seconds);
  }
}
