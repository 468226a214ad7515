/*
 * Puts the store ids into two meta tags in the head and shows a banner that opens the app or leads
 * to its store. Properties pass through the table into fields, and their setters ask updateBanner
 * for one delayed write of the tags. The first such write also builds the StoreBanner, which later
 * changes no longer reach, apart from visible. A click on its button tries the app link first and
 * goes on to the store if the page is still in view after a moment.
 */
import type { AppBanner as Properties, BannerOptions } from '../../shared/widgets/base/app-banner.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { later, owned } from '../runtime/element/owned.ts';
import { words } from '../runtime/words.ts';
import { isScript } from '../runtime/element/script-address.ts';
import { isUnwanted, StoreBanner, type Platform } from './store-banner.ts';

/** An empty value changes nothing. */
const keep =
  (name: Exclude<keyof Properties, 'visible' | 'options'>) =>
  (widget: AppBanner, value: string): void => {
    if (!value) return;
    widget[name] = value;
    widget.updateBanner();
  };

const properties: PropertyTable<AppBanner, Properties> = {
  itunesAppId: keep('itunesAppId'),
  gplayAppId: keep('gplayAppId'),
  argument(widget, link) {
    // The link is later given to location.assign or to a frame, where a script address would run
    // instead of opening an app.
    if (!isScript(widget, link)) keep('argument')(widget, link);
  },
  title: keep('title'),
  author: keep('author'),
  price: keep('price'),
  icon: keep('icon'),
  force: keep('force'),
  button: keep('button'),
  options(widget, options) {
    if (!options) return;
    // New options replace the earlier ones as a whole; they are not merged.
    widget.options = typeof options === 'string' ? readOptions(options) : options;
    widget.updateBanner();
  },
  visible(widget, visible) {
    // Kept in the field as well, because the banner may not exist yet; createBanner's timer reads
    // it then.
    widget.visible = visible;
    if (visible) widget.banner?.show();
    else widget.banner?.hide();
  },
};

function readOptions(text: string): BannerOptions {
  try {
    return JSON.parse(text) as BannerOptions;
  } catch {
    console.warn('The options of the store banner are no JSON text:', text);
    return {};
  }
}

const meta = (name: string): HTMLMetaElement => Object.assign(document.createElement('meta'), { name });

const go = (address: string): void => location.assign(address);

/** Invites whoever comes with a phone's browser to open or install the native app. */
export class AppBanner extends Element {
  /**
   * declare emits no initialiser, so these fields do not overwrite what the constructor of Element
   * may have set.
   */
  declare itunesAppId?: string;
  declare gplayAppId?: string;
  declare argument?: string;
  declare title?: string;
  declare author?: string;
  declare price?: string;
  declare icon?: string;
  declare button?: string;
  declare force?: string;
  declare options?: BannerOptions;
  declare playTag: HTMLMetaElement;
  /**
   * Stays undefined where the platform has no id or a banner is out of place.
   */
  declare banner?: StoreBanner;
  declare isWaiting?: boolean;
  declare isBuilt?: boolean;

  override build(definition: WidgetDefinition): void {
    // The widget's own node is this tag in the head, so the second tag and the banner have to be
    // removed separately below.
    this.domObj = meta('apple-itunes-app');
    this.playTag = meta('google-play-app');
    this.updateElement(definition);
    this.attachEvents(definition.events);
    document.head?.append(this.domObj, this.playTag);
    owned(this, () => {
      this.playTag.remove();
      this.banner?.hide();
    });
  }

  /** Nothing of it belongs to the page node. */
  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
  }

  /** Properties tend to come together. */
  updateBanner(): void {
    // The first change starts the timer and later ones join it without starting it anew. A title
    // at 0 ms and a price at 40 ms give one write at 100 ms, with the values of that moment.
    if (this.isWaiting) return;
    this.isWaiting = true;
    later(this, 100, () => {
      this.isWaiting = false;
      const content = (id = ''): string => `app-id=${id}, app-argument=${this.argument ?? ''}`;
      (this.domObj as HTMLMetaElement).content = content(this.itunesAppId);
      this.playTag.content = content(this.gplayAppId);
      if (!this.isBuilt) this.createBanner();
    });
  }

  /** Once: what is set later does not change it. */
  private createBanner(): void {
    // Set before the checks, so a banner that is turned down here is not tried again.
    this.isBuilt = true;
    const options = this.bannerOptions();
    const { device } = Client.mainFrame;
    const platform = (options.force ?? device.operatingSystem) as Platform;
    // A forced platform goes before the detected one. Any other than ios and android finds no id
    // and gets no banner.
    const id = { ios: this.itunesAppId, android: this.gplayAppId }[platform];
    if (!id || device.hasNativeShell() || isUnwanted()) return;
    this.banner = new StoreBanner(platform, id, options);
    this.banner.openButton.addEventListener('click', (event) => this.bannerClick(event));
    later(this, 500, () => {
      // Asked when the time has come, so hiding the widget in the meantime still counts; undefined
      // means visible.
      if (this.visible !== false) this.banner!.show();
    });
  }

  private bannerOptions(): BannerOptions {
    const { price } = this;
    // A copy, since the lines below write into it and the widget's own options must stay as they
    // were given.
    const options: BannerOptions = { ...this.options };
    if (this.argument) {
      const isEditing = Client.mainFrame.isEditing();
      for (const name of ['daysReminder', 'daysHidden'] as const) {
        // While editing, -1 replaces even days that were given.
        options[name] = isEditing ? -1 : (options[name] ?? -1); // the banner opens the app too, not only the store
      }
    }
    // The widget's own properties win over the same names in the options, but only if they are not
    // empty.
    for (const name of ['force', 'title', 'author', 'button', 'icon'] as const) {
      if (this[name]) options[name] = this[name];
    }
    if (price) options.price = { ios: price, android: price, windows: price };
    return options;
  }

  /** Tries the deep link first; the store is for those who don't have the app. */
  bannerClick(event: Event): void {
    const { argument, banner, button = words.open, title = '' } = this;
    const { device } = Client.mainFrame;
    // The default is not prevented here, so the button's own link is followed.
    if (!argument || !device.isMobile || device.hasNativeShell()) return;
    event.preventDefault();
    if (device.operatingSystem === 'ios') {
      go(argument);
      // If the app has opened, the page is hidden after 500 ms and the question is left out.
      this.unlessGone(500, () => {
        if (window.confirm(`${button} ${title} ${words.onAppStore}`)) go(banner!.openButton.href);
      });
    } else if (device.operatingSystem === 'android') this.openSesame();
    later(this, 3000, () => banner!.show());
  }

  /** A page that is hidden by now has given way to the app. */
  private unlessGone(ms: number, code: () => void): void {
    later(this, ms, () => {
      if (!document.hidden) code();
    });
  }

  openSesame(): void {
    const { argument = '', gplayAppId = '' } = this;
    const { userAgent } = navigator;
    // Android's web views name Chrome too, but with Version/ beside it, and they take the frame
    // below.
    if (userAgent.includes('Chrome') && !userAgent.includes('Version/')) {
      const [scheme, path = ''] = argument.split('://');
      // Returns without the market step, as Chrome itself goes to the store when the named package
      // is not installed.
      return go(`intent://${path}#Intent;scheme=${scheme};package=${gplayAppId};end`);
    }
    if (userAgent.includes('Firefox')) go(argument);
    else {
      // A frame lets the link be tried without the page itself being replaced if no app answers.
      const frame = document.createElement('iframe');
      frame.src = argument;
      Object.assign(frame.style, { width: '1px', height: '1px', border: '0' });
      document.body.append(frame);
      later(this, 3000, () => frame.remove());
    }
    // Reached by Firefox and by browsers that used the frame.
    this.unlessGone(750, () => go(`market://details?id=${gplayAppId}`));
  }
}
publish({ AppBanner });
