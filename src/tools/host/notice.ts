/** What the app's server side reports goes by as a short notice, which counts what comes meanwhile. */

interface Shown {
  node: HTMLElement;
  timer: number;
}

export interface NoticeOptions {
  /** A new message keeps the notice on screen, and with it the counting ends. */
  staysWithNews?: boolean;
}

const visibleFor = 5000;
const fadesFor = 500;

export class Notices {
  readonly #place: HTMLElement;
  readonly #staysWithNews: boolean;
  /**
   * Without staysWithNews the counts are never reset, so a notice that opens after an earlier one
   * has closed starts at 2 or more and shows a number, not its message.
   */
  #errors = 0;
  #warnings = 0;
  #shown: Shown | undefined;

  constructor(place: HTMLElement, { staysWithNews = false }: NoticeOptions = {}) {
    this.#place = place;
    this.#staysWithNews = staysWithNews;
  }

  notify(message: string, warning?: boolean): void {
    if (warning) this.#warnings++;
    else this.#errors++;
    // One counted error is enough for the negative look, however many warnings come with it.
    const look = `notification notification-${this.#errors ? 'negative' : 'alert'}`;
    const count = this.#errors + this.#warnings;
    if (!this.#shown) {
      const node = document.createElement('div');
      node.className = look;
      if (count === 1) node.textContent = message;
      else this.#showCount(node, count);
      this.#place.append(node);
      // The node is in the page without the class first, so that a style transition has a state to
      // start from.
      setTimeout(() => node.classList.add('visible'), 10);
      this.#shown = { node, timer: this.#closeLater() };
      return;
    }
    const { node, timer } = this.#shown;
    this.#showCount(node, count);
    // This replaces the whole class list, so "visible" has to be named again.
    node.className = `${look} visible`;
    if (!this.#staysWithNews) return;
    clearTimeout(timer);
    // The old timer must be cleared first: if both ran, the second would find #shown empty and
    // throw.
    this.#shown.timer = this.#closeLater();
  }

  #showCount(node: HTMLElement, count: number): void {
    const number = document.createElement('b');
    number.textContent = String(count);
    // A count of zero drops its word: two errors and one warning give "3 Errors / Warnings".
    const kinds = [this.#errors && 'Errors', this.#warnings && 'Warnings'].filter(Boolean);
    node.replaceChildren(number, ` ${kinds.join(' / ')}`);
  }

  #closeLater(): number {
    return window.setTimeout(() => {
      const { node } = this.#shown!;
      // Emptied before the fade, so a message during those 500 ms gets a node of its own.
      this.#shown = undefined;
      node.classList.remove('visible');
      setTimeout(() => node.remove(), fadesFor);
      if (this.#staysWithNews) this.#errors = this.#warnings = 0;
    }, visibleFor);
  }
}
