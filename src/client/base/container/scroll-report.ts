import { Client } from '../../runtime/namespace.ts';
import { changeOf, eventOf } from '../../ui/report.ts';
import type { Container } from './container.ts';

/** Milliseconds in which a scroll is not told: it comes from an offset that the server has set. */
const quietAfterSet = 100;

/** Tells the server where the user has scrolled to. */
export function reportScroll(container: Container): void {
  let top = container.getScrollTop();
  let left = container.getScrollLeft();
  container.domObj.addEventListener('scroll', (event) => {
    if (Date.now() - (container.scrollSetTime ?? 0) <= quietAfterSet) return;
    const events = [];
    const [lastTop, lastLeft] = [top, left];
    top = container.getScrollTop();
    left = container.getScrollLeft();
    if (top !== lastTop) events.push(changeOf(container, 'scrollTop', top));
    if (left !== lastLeft) events.push(changeOf(container, 'scrollLeft', left));
    Client.mainFrame.sendEvents([...events, eventOf(container, 'onScroll', container.saveEvent(event))]);
  });
}
