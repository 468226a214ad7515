import type { TriggeredAnimation } from '../../../shared/wire/animation.ts';
import type { Element } from '../../runtime/element/element.ts';
import { beginTogether } from '../../runtime/animation/transition.ts';
import type { AltContainer } from './alt-container.ts';
import { clip, keep, layOver, lend } from './layers.ts';
import { changeType, pageStep } from './page-animation.ts';
import { hideWidget, showWidget, singleWidget } from './pages.ts';

/** Plays the change from a page to the one that is selected now. */
export function playChange(container: AltContainer, oldPage: number, animation: TriggeredAnimation): void {
  const { elements = [], selectedPage = -1, domObj } = container;
  const leaving = singleWidget(elements[oldPage]);
  const entering = singleWidget(elements[selectedPage]);
  if (!leaving || !entering) return;

  const type = changeType(animation);
  const roots = [leaving, entering].map((page) => page.getRootObject());
  const parent = roots[0]!.parentElement!;
  const { activeElement } = document;
  if (roots.some((root) => root.contains(activeElement))) (activeElement as HTMLElement).blur();

  const turns = type === 'flip' || type === 'vflip'; // a clipped node is flat
  if (turns) domObj.classList.add('altcontainer-flip-container');
  const unclip = turns ? () => {} : clip(parent);
  const traces = roots.map((root) => keep(root, ['transform', 'opacity', 'filter']));
  const layer = layOver(entering, leaving);

  const { duration = 250, easing = 'ease' } = animation;
  const size = { width: parent.offsetWidth, height: parent.offsetHeight };
  const play = (page: Element, enters: boolean, endcallback?: () => void): void => {
    const isLater = enters === selectedPage > oldPage;
    const root = page.getRootObject();
    if (type === 'parallax' && isLater) root.classList.add('altcontainer-parallax-page');
    if (type === 'zoomout') traces.push(raise(root, !isLater));
    const frame = enters ? { ...size, x: layer.x, y: layer.y } : { ...size, x: 0, y: 0 };
    const step = pageStep(type, { enters, isLater }, frame);
    page.playAnimation({ segments: [{ ...step, duration, easing }], endcallback });
  };
  const end = (): void => {
    container.endChange = undefined;
    hideWidget(leaving, true);
    showWidget(entering);
    for (const release of [layer.release, ...traces, unclip]) release();
    for (const root of roots) root.classList.remove('altcontainer-parallax-page');
    domObj.classList.remove('altcontainer-flip-container');
    container.onEndAnimation(0, true, false, container.changePageAnimation?.id);
  };
  container.endChange = () => {
    leaving.stopAnimation();
    entering.stopAnimation();
  };
  beginTogether(() => {
    play(leaving, false);
    play(entering, true, end);
  });
}

/** The page that moves away lies on the one that grows. */
function raise(root: HTMLElement, isUpper: boolean): () => void {
  const position = getComputedStyle(root).position === 'static' ? 'relative' : root.style.position;
  return lend(root, { position, zIndex: isUpper ? '1' : '0' });
}
