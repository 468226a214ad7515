/** The progress library brings no types; these are the parts in use. Its sources name the packages that they need. */
declare module 'progressbar.js/src/main.js' {
  export interface Shape {
    path: SVGPathElement;
    /** Missing on a path of one's own, as are `setText` and `destroy`. */
    text?: HTMLElement | null;
    animate(progress: number, options: object, done: () => void): void;
    set(progress: number): void;
    stop(): void;
    value(): number;
    setText?(text: Node): void;
    destroy?(): void;
  }
  type Kind = new (target: Element, options: Record<string, unknown>) => Shape;
  const library: Record<'Line' | 'Circle' | 'SemiCircle' | 'Path', Kind>;
  export default library;
}
