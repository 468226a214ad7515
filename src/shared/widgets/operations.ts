import type { Waiting } from '../coroutine.ts';
import type { BSCarouselOperations } from './bs/navigation.ts';
import type { MDDrawerOperations } from './md/layout.ts';
import type { MDMenuOperations } from './md/lists.ts';
import type { MDSnackBarOperations } from './md/progress.ts';
import type { CalendarOperations } from './wrappers/calendar.ts';
import type { ChatViewOperations } from './wrappers/chat-view.ts';
import type { DropZoneOperations } from './wrappers/drop-zone.ts';
import type { GmapOperations } from './wrappers/gmap.ts';
import type { HtmlEditorOperations } from './wrappers/html-editor.ts';
import type { InteractableOperations } from './wrappers/interactable.ts';
import type { NoUiSliderOperations } from './wrappers/no-ui-slider.ts';
import type { ProgressBarOperations } from './wrappers/progress-bar.ts';
import type { ScrollContainerOperations } from './wrappers/scroll-container.ts';
import type { SignaturePadOperations } from './wrappers/signature-pad.ts';
import type { SwiperOperations } from './wrappers/swiper.ts';

/** What the server side can ask of some widgets, beside what every element can do. */
export interface WidgetOperations {
  BSCarousel: BSCarouselOperations;
  /** Opens the calendar or the clock of the field. */
  BSInput: { showPicker(): void };
  /** Shows the section on a small screen, or hides it. */
  BSNavSection: { showContent(open: boolean): void };
  Calendar: CalendarOperations;
  ChatView: ChatViewOperations;
  DropZone: DropZoneOperations;
  Gmap: GmapOperations;
  HtmlEditor: HtmlEditorOperations;
  Interactable: InteractableOperations;
  /** Shows the options that hold the text; `setFocus` lets the user type at once. */
  IonAutoComplete: { openCombo(filter?: string, setFocus?: boolean): void };
  /** Finds its place between the bars of the page anew. */
  IonContent: { positionContent(): void };
  /** The data for which the list was pulled have come. */
  IonList: { refreshCompleted(): void };
  IonSplitPane: { isExposed(): Waiting<boolean> };
  /** Uncovers the commands of the row, or covers them again. */
  IonSwipe: { show(open: boolean): void };
  MDDrawer: MDDrawerOperations;
  MDMenu: MDMenuOperations;
  MDSnackBar: MDSnackBarOperations;
  /** Shows the menu beside the element with that id. */
  MenuList: { show(id: string): void; hide(): void };
  NoUiSlider: NoUiSliderOperations;
  ProgressBar: ProgressBarOperations;
  ScrollContainer: ScrollContainerOperations;
  SignaturePad: SignaturePadOperations;
  /** Shows the left panel also where there is no room for it, or hides it, until the next layout. */
  SplitView: { showLeftPanel(on: boolean): void };
  Swiper: SwiperOperations;
  /** Answers the call that waits, or calls the `peerId`. */
  WebRTC: { startCall(): void; endCall(): void; selectAudioOutput(output: string): void };
}

/** The same at run time: false, or how many values an operation takes that the widget answers. */
export const widgetOperations: {
  readonly [K in keyof WidgetOperations]: { readonly [O in keyof WidgetOperations[K]]: false | number };
} = {
  BSCarousel: { next: false, prev: false, pause: false, cycle: false, goto: false },
  BSInput: { showPicker: false },
  BSNavSection: { showContent: false },
  Calendar: {
    prev: false,
    next: false,
    prevYear: false,
    nextYear: false,
    today: false,
    changeView: false,
    addEvent: false,
    updateEvent: false,
    removeEvents: false,
    searchEvents: 1,
  },
  ChatView: {
    startSession: false,
    endSession: false,
    addMessage: false,
    sendData: false,
    startListening: false,
    stopListening: false,
  },
  DropZone: {
    getFiles: 0,
    getAcceptedFiles: 0,
    getRejectedFiles: 0,
    getQueuedFiles: 0,
    getUploadingFiles: 0,
    removeFile: false,
    removeAllFiles: false,
    processQueue: false,
    showFile: false,
  },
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
  HtmlEditor: { getSelectedText: 0, switchMode: 0, replaceSelection: false },
  Interactable: { moveElement: false, undoMovement: false, swapElements: false },
  IonAutoComplete: { openCombo: false },
  IonContent: { positionContent: false },
  IonList: { refreshCompleted: false },
  IonSplitPane: { isExposed: 0 },
  IonSwipe: { show: false },
  MDDrawer: { show: false },
  MDMenu: { show: false, hide: false },
  MDSnackBar: { show: false },
  MenuList: { show: false, hide: false },
  NoUiSlider: { set: false, get: 0 },
  ProgressBar: { set: false, stop: false },
  ScrollContainer: {
    scrollTo: false,
    nextPage: false,
    prevPage: false,
    goToPage: false,
    setScrollTop: false,
    setScrollLeft: false,
    refreshScroll: false,
    showPullTemplate: false,
    hidePullTemplate: false,
    showRevealTemplate: false,
    hideRevealTemplate: false,
  },
  SignaturePad: { clear: false, isEmpty: 0, toDataUrl: 1, uploadSignature: false },
  SplitView: { showLeftPanel: false },
  Swiper: {
    slideNext: false,
    slidePrev: false,
    slideTo: false,
    update: false,
    zoomIn: false,
    zoomOut: false,
    zoomToggle: false,
    setMaxZoom: false,
    startAutoplay: false,
    stopAutoplay: false,
    isAutoplayRunning: 0,
  },
  WebRTC: { startCall: false, endCall: false, selectAudioOutput: false },
};
