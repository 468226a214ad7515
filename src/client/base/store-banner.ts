import type { BannerOptions } from '../../shared/widgets/base/app-banner.ts';
import { abs } from '../runtime/addresses.ts';
import { words } from '../runtime/words.ts';

/** The banner at the top of the page that leads to the app's page in a store. */

export type Platform = 'ios' | 'android';

const storePages: Record<Platform, (id: string) => string> = {
  ios: (id) => `https://apps.apple.com/app/id${encodeURIComponent(id)}`,
  android: (id) => `https://play.google.com/store/apps/details?id=${encodeURIComponent(id)}`,
};

const day = 86_400_000;
const memory = 'appBannerHiddenUntil';

/** Whoever has closed the banner, or started the app from the home screen, is not asked again. */
export const isUnwanted = (): boolean =>
  Number(localStorage.getItem(memory)) > Date.now() || matchMedia('(display-mode: standalone)').matches;

function node<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  part: string,
  text = '',
): HTMLElementTagNameMap[K] {
  const made = document.createElement(tag);
  made.className = `app-banner-${part}`;
  made.textContent = text;
  return made;
}

export class StoreBanner {
  /** Leads to the store; whoever wants something else prevents that. */
  readonly openButton: HTMLAnchorElement;
  private readonly root: HTMLElement;

  constructor(platform: Platform, id: string, options: BannerOptions) {
    const {
      title = '',
      author = '',
      price,
      icon,
      button = words.open,
      daysHidden = 15,
      daysReminder = 90,
    } = options;
    this.root = node('div', platform);
    this.root.classList.add('app-banner');
    const close = node('button', 'close', '×');
    close.setAttribute('aria-label', words.close);
    close.addEventListener('click', () => this.leave(daysHidden));
    const image = node('img', 'icon');
    image.alt = '';
    image.hidden = !icon;
    if (icon) image.src = abs(icon);
    const texts = node('div', 'texts');
    texts.append(node('strong', 'title', title), node('span', 'author', author));
    texts.append(node('span', 'price', price?.[platform] ?? ''));
    this.openButton = node('a', 'open', button);
    this.openButton.href = storePages[platform](id);
    this.openButton.addEventListener('click', () => this.leave(daysReminder));
    this.root.append(close, image, texts, this.openButton);
  }

  private leave(days: number): void {
    if (days > 0) localStorage.setItem(memory, String(Date.now() + days * day));
    this.hide();
  }

  show(): void {
    if (this.root.isConnected) return;
    document.body.prepend(this.root);
    this.makeRoom(true);
  }
  hide(): void {
    if (!this.root.isConnected) return;
    this.root.remove();
    this.makeRoom(false);
  }

  /** The app begins below the banner, and hears that it has another height. */
  private makeRoom(on: boolean): void {
    document.documentElement.classList.toggle('has-app-banner', on);
    window.dispatchEvent(new Event('resize'));
  }
}
