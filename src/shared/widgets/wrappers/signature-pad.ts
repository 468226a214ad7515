import type { Waiting } from '../../coroutine.ts';
import type { Common } from '../common.ts';

/** A surface on which the user signs. */
export interface SignaturePad extends Common {
  /** px of the dot that a tap leaves. */
  dotSize: number;
  /** px of the thinnest and the thickest stroke. */
  minWidth: number;
  maxWidth: number;
  backgroundColor: string;
  penColor: string;
  /** From 0 to 1: how much a stroke's width follows from the speed it had before. */
  velocityFilterWeight: number;
}

/** Everything else is "png". */
export type SignatureFormat = 'png' | 'jpeg' | 'svg';

export interface SignaturePadOperations {
  clear(): void;
  isEmpty(): Waiting<boolean>;
  toDataUrl(format?: SignatureFormat): Waiting<string>;
  /** Sends the drawing as a file to the element's handler "onUpload". */
  uploadSignature(format?: SignatureFormat): void;
}
