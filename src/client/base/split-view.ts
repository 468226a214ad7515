import type { SplitView as Properties } from '../../shared/widgets/base/split-view.ts';
import { Element, type Parent, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { rootNodes } from '../runtime/element/tree.ts';
import { appContainer, Client, publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { takeEvent } from '../ui/events.ts';
import { later } from '../runtime/element/owned.ts';
import { ownClass } from '../ui/own-class.ts';
import { eventOf, report } from '../ui/report.ts';

type Visibility = Properties['leftVisibility'];

const properties: PropertyTable<SplitView, Properties> = {
  className: ownClass('splitview-backpanel'),
  leftWidth(split, width) {
    if (!width) return;
    split.leftWidth = width;
    split.prepareLayout();
  },
  leftVisibility(split, visibility) {
    if (!visibility) return;
    split.leftVisibility = visibility;
    split.prepareLayout();
  },
};

const panel = (name: string): HTMLElement => {
  const node = document.createElement('div');
  node.className = `splitview-${name}`;
  return node;
};

/** Two panels side by side. Where there is no room for both, the left one lies over the right one on request. */
export class SplitView extends Element {
  declare leftWidth: string;
  declare leftVisibility: Visibility;
  declare leftPanel: HTMLElement;
  declare rightPanel: HTMLElement;
  declare portrait?: boolean;
  /** The left panel's width over the right one: that of its last place beside it. */
  declare overlayWidth?: string;
  /** What the last layout made of the left panel. */
  declare leftVisible?: boolean | undefined;
  declare sendOrientation?: boolean;
  declare sendVisibility?: boolean;
  declare stopLayout?: (() => void) | undefined;

  override build(definition: WidgetDefinition): void {
    this.leftWidth = '300px';
    this.leftVisibility = 'auto';
    this.leftPanel = panel('leftpanel');
    this.rightPanel = panel('rightpanel');
    this.listen();
    const back = panel('backpanel');
    back.append(this.leftPanel, this.rightPanel);
    this.create(back, definition);
    this.adaptLayout();
  }

  private listen(): void {
    if (Client.mainFrame.isEditing()) {
      let isShown = false;
      this.rightPanel.addEventListener('dblclick', () => this.showLeftPanel((isShown = !isShown)));
      return;
    }
    const hide = (): void => {
      if (this.leftPanel.style.display === '' && this.isShort) this.showLeftPanel(false);
    };
    this.rightPanel.addEventListener('click', hide, true); // widgets keep their clicks to themselves
    this.leftPanel.addEventListener('keydown', ({ key }) => {
      if (key === 'Escape') hide();
    });
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }
  override attachEvents(names?: string[]): void {
    this.sendOrientation ||= takeEvent(names, 'onOrientationChange');
    this.sendVisibility ||= takeEvent(names, 'onVisibilityChange');
    super.attachEvents(names);
  }

  override appendChildObject(_child: Parent, node: Node): void {
    (this.elements?.length === 0 ? this.leftPanel : this.rightPanel).append(node);
  }
  override onPositionChildObject(place: number): void {
    if (place > 0) return;
    const [first, second] = this.elements!;
    this.leftPanel.append(...rootNodes(first!));
    if (second) this.rightPanel.prepend(...rootNodes(second));
  }

  override onResize(event?: Event): void {
    this.adaptLayout();
    super.onResize(event);
  }

  // ---- Layout ----

  /** Lays the panels out once for all changes of the present turn. */
  prepareLayout(): void {
    this.stopLayout ??= later(this, 0, () => this.adaptLayout());
  }

  /** Shows the left panel also where there is no room for it, or hides it, until the next layout. */
  showLeftPanel(status: boolean): void {
    this.adaptLayout(status);
    if (status) super.onResize();
  }

  /** There is no room for the left panel: it shows only on request. */
  private get isShort(): boolean {
    return this.leftVisibility === 'never' || (this.leftVisibility === 'auto' && this.portrait === true);
  }

  adaptLayout(requested?: boolean): void {
    this.stopLayout?.();
    this.stopLayout = undefined;
    const { clientWidth, clientHeight } = appContainer();
    const wasPortrait = this.portrait;
    this.portrait = clientWidth < clientHeight;
    const visible = requested ?? this.usualVisibility(wasPortrait === undefined);
    const isOverlay = requested === true && this.isShort;
    if (isOverlay) this.overlayWidth ??= this.leftWidth;
    this.placePanels(visible === true, isOverlay);
    if (this.leftVisibility === 'auto' && !this.portrait && visible) {
      this.overlayWidth = `${this.leftPanel.clientWidth}px`;
    }
    if (this.portrait !== wasPortrait) {
      const { clientWidth: width, clientHeight: height } = this.domObj;
      const content = { width, height };
      report(this, ['portrait'], { id: 'onOrientationChange', listened: this.sendOrientation, content });
    }
    if (visible !== this.leftVisible && this.sendVisibility) {
      Client.mainFrame.sendEvents([eventOf(this, 'onVisibilityChange', { visible })]);
    }
    this.leftVisible = visible;
  }

  /** Unset for a visibility that nobody knows, which hides the panel. */
  private usualVisibility(isFirst: boolean): boolean | undefined {
    const { leftVisibility: wanted, portrait } = this;
    if (wanted === 'device') {
      const { type } = Client.mainFrame.device;
      this.leftVisibility = type === 'desktop' ? 'always' : type === 'smartphone' ? 'never' : 'auto';
      report(this, ['leftVisibility']);
    }
    // At first the panel shows in any case, so that the user learns of it.
    if (isFirst && portrait && (wanted === 'device' || wanted === 'auto')) {
      this.overlayWidth ??= this.leftWidth;
      return true;
    }
    return { auto: !portrait, never: false, always: true, device: undefined }[this.leftVisibility];
  }

  private placePanels(visible: boolean, isOverlay: boolean): void {
    const width = isOverlay ? this.overlayWidth! : this.leftWidth;
    const { style } = this.rightPanel;
    if (!isOverlay) {
      style.marginLeft = visible ? width : '';
      style.width = visible ? `calc(100% - ${width})` : '100%';
    }
    this.leftPanel.style.display = visible ? '' : 'none';
    this.leftPanel.style.width = width;
  }
}
publish({ SplitView });
