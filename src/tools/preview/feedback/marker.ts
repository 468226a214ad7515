import type { AppFrame } from '../../host/app-frame.ts';
import type { DeviceHandler } from '../device-frames.ts';

/** Marks the element of the app that a ticket is about, on a layer over the app's frame. */

export interface PlacedMarker {
  viewId: string;
  markerObjId?: string;
  markerObjName?: string;
}

export class Marker {
  readonly #frame: AppFrame;
  readonly #devices: DeviceHandler;
  readonly #layer = document.getElementById('simulator-cloak')!;
  readonly #node = document.querySelector<HTMLElement>('.simulator-marker')!;
  /** The ticket whose marker shows. */
  #ticket: string | undefined;

  /** `placed` hears which element somebody has marked; nothing where there is none. */
  constructor(frame: AppFrame, devices: DeviceHandler, placed: (marker: PlacedMarker | undefined) => void) {
    this.#frame = frame;
    this.#devices = devices;
    this.#layer.addEventListener('click', (event) => {
      if (event.target !== this.#layer) return;
      this.#put(event.offsetX, event.offsetY - 28);
      placed(this.#elementAt(event.clientX, event.clientY));
    });
  }

  /** Lays the layer over the app as it stands now. */
  positionSimCloak(): void {
    const { width, height } = this.#devices.selected;
    const { left, top } = this.#frame.node.getBoundingClientRect();
    Object.assign(this.#layer.style, {
      left: `${left}px`,
      top: `${top}px`,
      width: `${width ?? window.innerWidth}px`,
      height: `${height ?? window.innerHeight}px`,
    });
  }

  /** The next click on the app marks what is there. */
  ask(): void {
    this.positionSimCloak();
    this.#show(true, false);
  }
  hide(): void {
    this.#show(false, false);
  }
  #show(layer: boolean, node: boolean): void {
    this.#ticket = undefined;
    this.#layer.classList.toggle('invisible', !layer);
    this.#layer.classList.remove('click-disabled');
    this.#node.classList.toggle('invisible', !node);
  }
  #put(x: number, y: number): void {
    this.#node.style.left = `${x - 7}px`;
    this.#node.style.top = `${y}px`;
    this.#node.classList.remove('invisible');
  }

  #elementAt(x: number, y: number): PlacedMarker | undefined {
    const { left, top } = this.#frame.node.getBoundingClientRect();
    if (x < left || y < top) return undefined;
    const node = this.#frame.window!.document.elementFromPoint(x - left, y - top);
    const element = this.#frame.client!.Utils['findParentElementFromDomObj']!(node);
    if (!element?.view) return undefined;
    return { viewId: element.view.id, markerObjId: element.id, markerObjName: element.name };
  }

  /** Shows where a ticket's element is, or hides that again; the app can be used meanwhile. */
  toggle(ticket: string, elementId: string): void {
    if (this.#ticket === ticket) return this.hide();
    const node = this.#frame.client?.eleMap[elementId]?.domObj as HTMLElement | undefined;
    if (!node?.getClientRects().length) return; // it is gone, or not to be seen
    const { left, top, width, height } = node.getBoundingClientRect();
    this.positionSimCloak();
    this.#show(true, true);
    this.#put(left + width / 2, top + height / 2 - 21);
    this.#layer.classList.add('click-disabled');
    this.#ticket = ticket;
  }
}
