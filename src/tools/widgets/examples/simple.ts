/*
 * Lists plain widgets as bare configurations and wraps each in a container with a margin. Ids come
 * from the position in the list, so the first entry becomes widget-0 inside row-0, and inserting
 * an entry shifts the ids of those after it.
 */
import type { ElementConfig } from '../../../shared/wire/element-config.ts';
import type { Example } from '../example.ts';

/**
 * Encoding is needed because the colours contain #, which would otherwise end the data and start a
 * fragment of the address.
 */
const hills =
  'data:image/svg+xml,' +
  encodeURIComponent(
    '<svg xmlns="http://www.w3.org/2000/svg" width="240" height="120"><rect width="240" height="120" fill="#bfe3ff"/>' +
      '<path d="M0 120L70 40l50 50 40-30 80 60z" fill="#5a8f4e"/></svg>',
  );
/**
 * Hidden, since it only defines the symbol; the SVG widget further down names it by its id, peak.
 */
const symbols =
  '<svg style="display: none"><symbol id="peak" viewBox="0 0 24 24"><path d="M2 20L9 7l4 6 3-4 6 11z"/></symbol></svg>';
/**
 * Each animation is passed as a JSON string, not as an object.
 */
const fade = [JSON.stringify({ trigger: 'load', type: 'fade', duration: 800 })];

/**
 * The type leaves out the id because the mapping below supplies it. The texts matter elsewhere:
 * the WebKit test finds the page by 'A text' and the broken image by its alt text.
 */
const widgets: Omit<ElementConfig, 'id'>[] = [
  { class: 'Button', innerText: 'Join', events: ['onClick'], cmdKey: 'f2', tooltip: 'F2' },
  { class: 'Button', innerText: 'Full', disabled: true },
  {
    class: 'Button',
    innerText: 'News ',
    events: ['onClick'],
    children: [{ id: 'badge', class: 'Span', innerText: '3', style: { color: 'red' } }],
  },
  { class: 'Button', tag: 'div', innerText: 'No native button', events: ['onClick'] },
  { class: 'Link', innerText: 'The club', href: 'https://club.example/', target: '_blank' },
  { class: 'Span', innerText: 'A text' },
  { class: 'Meter', min: 0, max: 20, low: 5, value: 14 },
  { class: 'Meter', min: 0, max: 20, low: 5, optimum: 20, value: 3 },
  { class: 'Span', innerHTML: symbols },
  { class: 'SVG', src: 'peak', style: { width: '24px', height: '24px' } },
  { class: 'Image', src: hills, alt: 'Hills', animations: fade, events: ['onLoad'] },
  { class: 'Image', src: 'missing.png', alt: 'An image that does not load' },
  { class: 'Iframe', src: hills, title: 'Hills', width: 240, height: 120, animations: fade },
  { class: 'Video', controls: true, poster: hills, style: { width: '240px' }, events: ['onPlayingChange'] },
];

/** Widgets that are little more than a node of the page. */
export const simple: Example = {
  elements: widgets.map((widget, at) => ({
    id: `row-${at}`,
    class: 'Container',
    style: { margin: '8px' },
    children: [{ id: `widget-${at}`, ...widget }],
  })),
};
