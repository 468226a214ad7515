/** The gesture recognizer brings no types; these are the parts in use. */
declare module 'hammerjs' {
  export interface Recognizer {
    recognizeWith(other: Recognizer): void;
  }
  export interface Manager {
    readonly recognizers: readonly Recognizer[];
    get(event: string): Recognizer | null;
    add(recognizer: Recognizer): void;
    on(event: string, listener: (gesture: any) => void): void;
    off(event: string, listener?: (gesture: any) => void): void;
    destroy(): void;
  }
  type Kind = new (options: Record<string, unknown>) => Recognizer;
  const Hammer: Record<'Tap' | 'Press' | 'Swipe' | 'Pan' | 'Pinch' | 'Rotate', Kind> & {
    Manager: new (node: HTMLElement, options: Record<string, unknown>) => Manager;
    TouchMouseInput: unknown;
  };
  export default Hammer;
}
