import type { Waiting } from '../coroutine.ts';
import type { GmapOperations } from './wrappers/gmap.ts';

/** What the server side can ask of some widgets, beside what every element can do. */
export interface WidgetOperations {
  Gmap: GmapOperations;
  /** Shows the options that hold the text; `setFocus` lets the user type at once. */
  IonAutoComplete: { openCombo(filter?: string, setFocus?: boolean): void };
  /** Finds its place between the bars of the page anew. */
  IonContent: { positionContent(): void };
  /** The data for which the list was pulled have come. */
  IonList: { refreshCompleted(): void };
  IonSplitPane: { isExposed(): Waiting<boolean> };
  /** Uncovers the commands of the row, or covers them again. */
  IonSwipe: { show(open: boolean): void };
  /** Shows the menu beside the element with that id. */
  MenuList: { show(id: string): void; hide(): void };
  /** Shows the left panel also where there is no room for it, or hides it, until the next layout. */
  SplitView: { showLeftPanel(on: boolean): void };
  /** Answers the call that waits, or calls the `peerId`. */
  WebRTC: { startCall(): void; endCall(): void; selectAudioOutput(output: string): void };
}

/** The same at run time: false, or how many values an operation takes that the widget answers. */
export const widgetOperations: {
  readonly [K in keyof WidgetOperations]: { readonly [O in keyof WidgetOperations[K]]: false | number };
} = {
  Gmap: {
    addMarker: false,
    removeMarker: false,
    deleteMarkers: false,
    setMarkerAnimation: false,
    setMarkerIcon: false,
    polyLine: false,
    setBounds: false,
    resizeMap: false,
    geocodeLocation: 1,
    nearbySearch: 1,
    getDirections: 1,
    getPlacePredictions: 1,
    getQueryPredictions: 1,
  },
  IonAutoComplete: { openCombo: false },
  IonContent: { positionContent: false },
  IonList: { refreshCompleted: false },
  IonSplitPane: { isExposed: 0 },
  IonSwipe: { show: false },
  MenuList: { show: false, hide: false },
  SplitView: { showLeftPanel: false },
  WebRTC: { startCall: false, endCall: false, selectAudioOutput: false },
};
