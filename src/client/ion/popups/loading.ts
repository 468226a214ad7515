import { cleanMarkup } from '../../../web/clean-markup.ts';
import type { LoadingOptions } from '../../../shared/wire/popup-options.ts';
import { addLook } from '../../ui/look.ts';
import { words } from '../../runtime/words.ts';
import { make } from '../../ui/make.ts';
import { createSpinner } from '../spinner-shapes.ts';
import type { Opening } from './options.ts';
import { Layer } from './layer.ts';

/** A layer that blocks the screen while something takes its time. */
interface Loading {
  layer: Layer;
  wrapper: HTMLElement;
  content: HTMLElement;
  timer?: number;
  /** Whoever has given the duration that runs now. */
  waiting?: (() => void) | undefined;
}

const shown = new Map<string, Loading>();

/** Shows the layer with that id, changes what it shows, or takes it away. */
export function setLoading(options: Opening<LoadingOptions>, done?: () => void): void {
  const { id = 'std-loading', dismiss, message, style, duration } = options;
  let loading = shown.get(id);
  if (!loading?.layer.root.isConnected) loading = dismiss ? undefined : open(id, options);
  if (!loading) {
    done?.(); // it has gone before, and somebody may wait for the answer
    return;
  }
  if (style) addLook(loading.wrapper, style);
  if (message) loading.content.replaceChildren(cleanMarkup(message));
  if (duration) {
    clearTimeout(loading.timer);
    loading.waiting?.();
    loading.waiting = done;
    loading.timer = window.setTimeout(() => close(id, loading), duration);
  } else if (dismiss) close(id, loading, done);
  else done?.();
}

function open(id: string, { cbId, showSpinner, showBackdrop }: Opening<LoadingOptions>): Loading {
  const layer = new Layer('ion-loading', 'loading-cmp', { cbId });
  const content = make('div', 'loading-content');
  content.setAttribute('role', 'status');
  const wrapper = make('div', 'loading-wrapper', content);
  if (showSpinner !== false) {
    const spinner = make('div', 'loading-spinner');
    spinner.innerHTML = createSpinner();
    wrapper.prepend(spinner);
  }
  if (showBackdrop === false) layer.backdrop.classList.add('undimmed');
  layer.root.id = id;
  layer.root.ariaLabel = words.wait;
  layer.root.setAttribute('aria-busy', 'true');
  layer.root.append(wrapper);
  layer.open();
  const loading = { layer, wrapper, content };
  shown.set(id, loading);
  return loading;
}

/** From now on the layer counts as gone: the next call with its id shows a new one. */
function close(id: string, { layer, timer, waiting }: Loading, done?: () => void): void {
  clearTimeout(timer);
  shown.delete(id);
  layer.root.removeAttribute('id');
  layer.close({
    takes: 250,
    then() {
      waiting?.();
      done?.();
    },
  });
}
