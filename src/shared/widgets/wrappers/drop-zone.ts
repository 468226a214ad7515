import type { Waiting } from '../../coroutine.ts';
import type { Common } from '../common.ts';

/** An area on which files are dropped, which then are uploaded. */
export interface DropZone extends Common {
  parallelUploads: number;
  /** MB. */
  maxFilesize: number;
  /** The name of the form's field with the file. */
  paramName: string;
  uploadMultiple: boolean;
  addRemoveLinks: boolean;
  /** The selector of the node that holds the previews. */
  previewsContainer: string;
  /** A click opens the chooser of files. */
  clickable: boolean;
  createImageThumbnails: boolean;
  /** MB. */
  maxThumbnailFilesize: number;
  thumbnailWidth: number;
  thumbnailHeight: number;
  maxFiles: number;
  /** Types and endings, as "image/*,.pdf". */
  acceptedFiles: string;
  /** false: files wait for `processQueue`. */
  autoProcessQueue: boolean;
  defaultMessage: string;
  invalidFileTypeText: string;
  fileTooBigText: string;
  responseErrorText: string;
  cancelUploadText: string;
  cancelUploadConfirmationText: string;
  removeFileText: string;
  maxFilesExceededText: string;
  /** Where files go, in place of the running app. */
  serverUrl: string;
  headers: Readonly<Record<string, string>>;
}

export interface DropZoneOperations {
  /** The ids of files; here and below. */
  getFiles(): Waiting<number[]>;
  getAcceptedFiles(): Waiting<number[]>;
  getRejectedFiles(): Waiting<number[]>;
  getQueuedFiles(): Waiting<number[]>;
  getUploadingFiles(): Waiting<number[]>;
  removeFile(id: number): void;
  /** With `all` also those that are being uploaded. */
  removeAllFiles(all?: boolean): void;
  processQueue(): void;
  /** Shows a file that is stored already. */
  showFile(
    name: string,
    size: number,
    address: string,
    options?: { type?: string; crossOrigin?: string },
  ): void;
}

/** What the events tell of a file. */
export interface DropFileInfo {
  id: number;
  name: string;
  /** Bytes. */
  size: number;
  type: string;
  lastModifiedDate?: string;
  accepted: boolean;
  processing: boolean;
  status: string;
  /** px of an image. */
  width?: number;
  height?: number;
}

/** What "onSuccess" tells: where the file lies, or the answer of a server that doesn't say it as ours does. */
export interface DropSuccess extends DropFileInfo {
  path?: string;
  publicUrl?: string;
  serverResponse?: unknown;
}
