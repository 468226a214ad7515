/** The grid kit brings no types: what the widgets use of it is told by kit.ts. */
declare module 'bootstrap' {}

/** Makes the boxes of questions and messages out of the kit's dialogs. */
declare module 'bootbox/bootbox.js' {
  type Open = (options: object) => { get(place: 0): HTMLElement };
  const bootbox: Readonly<Record<'alert' | 'confirm' | 'prompt' | 'dialog', Open>> & {
    /** The captions of buttons without one. */
    addLocale(name: string, captions: Record<'OK' | 'CONFIRM' | 'CANCEL', string>): void;
    setLocale(name: string): void;
  };
  export default bootbox;
}
