/** A loop shows copies of its slides at both ends, for good when several slides show at once. They follow what changes in the slides. */

const ofLibrary = /^swiper-/;
/** Where the library has put a slide. */
const placing = /^(width|height|margin|transform|transition|opacity|z-index)/;

/** There would be two nodes with the same id. */
export function dropIds(copy: Element): void {
  for (const node of [copy, ...copy.querySelectorAll('[id]')]) node.removeAttribute('id');
}

/** Keeps the copies in a track like their slides, until the observer is disconnected. */
export function keepCopies(track: HTMLElement, copyClass: string): MutationObserver {
  const renew = (changes: readonly MutationRecord[]): void => {
    const slides = new Set<HTMLElement>();
    const looks = new Set<HTMLElement>();
    for (const { target, type } of changes) {
      const slide = ([...track.children] as HTMLElement[]).find((one) => one.contains(target));
      if (!slide || slide.classList.contains(copyClass)) continue;
      (slide === target && type === 'attributes' ? looks : slides).add(slide);
    }
    const copiesOf = ({ dataset }: HTMLElement): NodeListOf<HTMLElement> =>
      track.querySelectorAll(
        `:scope > .${copyClass}[data-swiper-slide-index="${dataset['swiperSlideIndex']}"]`,
      );
    for (const slide of slides) for (const copy of copiesOf(slide)) takeContent(copy, slide);
    for (const slide of looks) for (const copy of copiesOf(slide)) takeLook(copy, slide);
  };
  const observer = new MutationObserver(renew);
  observer.observe(track, { subtree: true, childList: true, characterData: true, attributes: true });
  return observer;
}

function takeContent(copy: HTMLElement, slide: HTMLElement): void {
  const fresh = slide.cloneNode(true) as HTMLElement;
  dropIds(fresh);
  copy.replaceChildren(...fresh.childNodes);
}

function takeLook(copy: HTMLElement, slide: HTMLElement): void {
  for (const name of new Set([...copy.style, ...slide.style])) {
    if (!placing.test(name)) copy.style.setProperty(name, slide.style.getPropertyValue(name));
  }
  copy.className = [
    ...[...copy.classList].filter((name) => ofLibrary.test(name)),
    ...[...slide.classList].filter((name) => !ofLibrary.test(name)),
  ].join(' ');
}
