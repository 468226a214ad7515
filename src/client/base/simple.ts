/*
 * Defines four widgets and publishes them. Their build hands a fresh node to create, and where
 * attachEvents is overridden the names go through reachClicks or reachLink before the base class
 * gets them. SVG alone has a property table, which updateElement applies ahead of the base class.
 */
import type { Svg } from '../../shared/widgets/base/simple.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { reachClicks, reachLink } from '../ui/reach.ts';

/** Widgets that are little more than one node of the page. */

export class Span extends Element {
  override build(definition: WidgetDefinition): void {
    this.create(document.createElement('span'), definition);
  }
  override attachEvents(names?: string[]): void {
    reachClicks(this.domObj, names);
    super.attachEvents(names);
  }
}

export class Link extends Element {
  override build(definition: WidgetDefinition): void {
    this.create(document.createElement('a'), definition);
  }
  override attachEvents(names?: string[]): void {
    reachLink(this.domObj, names);
    super.attachEvents(names);
  }
}

export class Meter extends Element {
  override build(definition: WidgetDefinition): void {
    this.create(document.createElement('meter'), definition);
  }
}

const svg = 'http://www.w3.org/2000/svg';

const properties: PropertyTable<SVG, Svg> = {
  src({ domObj }, symbol) {
    if (!symbol) return;
    // The use node is made once and then pointed elsewhere, so a new symbol replaces the old one.
    const use = domObj.firstChild ?? domObj.appendChild(document.createElementNS(svg, 'use'));
    const link = 'http://www.w3.org/1999/xlink';
    (use as SVGUseElement).setAttributeNS(link, 'xlink:href', `#${symbol}`);
  },
  className({ domObj }, names) {
    // On SVG nodes className is a read-only object and not a string, so the attribute is set
    // instead.
    domObj.setAttribute('class', names);
  },
};

/** Shows a symbol of the page. */
export class SVG extends Element {
  override build(definition: WidgetDefinition): void {
    // The node needs the SVG namespace to draw; createElement('svg') would give an unknown HTML
    // element.
    this.create(document.createElementNS(svg, 'svg') as unknown as HTMLElement, definition);
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }
  override attachEvents(names?: string[]): void {
    reachClicks(this.domObj, names);
    super.attachEvents(names);
  }
}

publish({ Span, Link, Meter, SVG });
