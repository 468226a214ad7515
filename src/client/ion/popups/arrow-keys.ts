/** Moves the focus between entries that stand below one another. */
export function moveWithArrows(list: HTMLElement, selector: string): void {
  list.addEventListener('keydown', (event) => {
    const entries = [...list.querySelectorAll<HTMLElement>(selector)].filter((entry) => !entry.hidden);
    const at = entries.indexOf(document.activeElement as HTMLElement);
    const moves: Record<string, number> = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 };
    const to = moves[event.key];
    if (to === undefined || !entries.length) return;
    event.preventDefault();
    entries.at(to % entries.length)!.focus({ focusVisible: true });
  });
}
