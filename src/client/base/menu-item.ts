import type { MenuItem as Properties } from '../../shared/widgets/base/menu.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { drawIcon, iconSource } from '../ui/icon-source.ts';
import { ownClass } from '../ui/own-class.ts';

const imageClasses = {
  symbol: 'menu-item-svg',
  classes: 'menu-item-cls',
  ion: 'menu-item-cls',
  image: 'menu-item-img',
};

/** Empty texts leave what is there. */
const properties: PropertyTable<MenuItem, Properties> = {
  className: ownClass('menu-item'),
  image(item, text) {
    if (!text) return;
    const image = drawIcon(text);
    const own = imageClasses[iconSource(text).kind];
    image.setAttribute('class', `${own} ${image.getAttribute('class') ?? ''}`.trim());
    item.image?.remove();
    item.image = image;
    item.domObj.prepend(image);
  },
  caption(item, given, { hlpos: start = 0, hllen: length = 0 }) {
    const text = String(given ?? ''); // a column of numbers may be bound to it
    if (!text) return;
    const [from, to] = [Number(start), Number(start) + Number(length)];
    const highlight = document.createElement('span');
    highlight.className = 'element-autocomplete-value-hl';
    highlight.textContent = text.slice(from, to);
    const pieces = length ? [text.slice(0, from), highlight, text.slice(to)] : [text];
    item.line('name').replaceChildren(...pieces);
  },
  hlpos() {},
  hllen() {},
  detail(item, text) {
    if (text) item.line('detail').textContent = text;
  },
};

/** An entry of a menu: an image, a name, and a line below it. */
export class MenuItem extends Element {
  declare image?: globalThis.Element;

  override build(definition: WidgetDefinition): void {
    const node = document.createElement('div');
    node.setAttribute('role', 'menuitem');
    node.tabIndex = -1; // the menu moves the focus from entry to entry
    definition['className'] ??= '';
    this.create(node, definition);
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }

  /** A line of the part beside the image; each is made when it first has something to say. */
  line(kind: 'name' | 'detail'): HTMLElement {
    const part = this.part(this.domObj, 'menu-item-right');
    return this.part(part, `menu-item-${kind}`, kind === 'name');
  }
  private part(parent: HTMLElement, name: string, first = false): HTMLElement {
    const [known] = parent.querySelectorAll<HTMLElement>(`:scope > .${name}`);
    if (known) return known;
    const node = document.createElement('div');
    node.className = name;
    if (first) parent.prepend(node);
    else parent.append(node);
    return node;
  }
}
publish({ MenuItem });
