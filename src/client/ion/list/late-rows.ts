import { Client } from '../../runtime/namespace.ts';

/** Rows below the first screen are laid out after it has been painted, some in each frame: nobody waits for them. */

/** px of the lowest row. */
const leastHeight = 48;
const aFrame = 8;
const mark = 'late-row';

/** No more rows than that fit into the screen. */
const inFirstScreen = (): number => Math.ceil(Client.mainFrame.device.clientHeight / leastHeight);

/** The late rows of a list. */
export class LateRows {
  private readonly waiting: HTMLElement[] = [];
  private isFilling = false;

  /** @param place how many rows the list has already */
  add(row: HTMLElement, place: number): void {
    // A list that has shown more than a screen already may have been scrolled to its new rows.
    if (place === inFirstScreen()) this.begin();
    if (!this.isFilling || row.querySelectorAll('input, textarea').length) return; // a field may get the focus
    row.classList.add(mark);
    this.waiting.push(row);
  }

  /** The row has come to stand before others. */
  settle(row: HTMLElement, place: number): void {
    if (place < inFirstScreen()) row.classList.remove(mark);
  }

  private begin(): void {
    if (this.isFilling) return;
    this.isFilling = true;
    requestAnimationFrame(() => requestAnimationFrame(() => this.next()));
  }
  private next(): void {
    for (const row of this.waiting.splice(0, aFrame)) row.classList.remove(mark);
    this.isFilling = this.waiting.length > 0;
    if (this.isFilling) requestAnimationFrame(() => this.next());
  }
}

/** Gives all rows in a node their real heights at once, for whoever is about to scroll there. */
export function layOutRows(node: HTMLElement): void {
  for (const row of node.querySelectorAll(`.${mark}`)) row.classList.remove(mark);
}
