/*
 * Wraps the Dropzone library as a widget: a form takes files, shows previews and uploads them, and
 * the server side hears of each step. `build` makes the library's object, replaces a few of its
 * methods, then applies the properties and links the library's events to the widget's. Each file
 * gets a number when it is added; events and answers name files by it, and `removeFile` finds them
 * by it. Uploads go to an address by request, or, offline and without an own address, to the
 * session in the page through `handOver`. After closing, no event of the library is sent on.
 */
import { Dropzone as Library, type DropzoneFile } from 'dropzone';
import { failureText } from '../../../shared/failure-text.ts';
import type {
  DropZone as Properties,
  DropZoneOperations,
} from '../../../shared/widgets/wrappers/drop-zone.ts';
import { abs } from '../../runtime/addresses.ts';
import type { EventName } from '../../../shared/widgets/events.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../../runtime/element/element.ts';
import { pressCounts } from '../../runtime/frame/touches.ts';
import { Client, isOffline, publish } from '../../runtime/namespace.ts';
import { getRESTQueryString, sendFiles } from '../../runtime/requests.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { takeEvent } from '../../ui/events.ts';
import { owned } from '../../runtime/element/owned.ts';
import { actAsButton } from '../../ui/reach.ts';
import { answer, eventOf } from '../../ui/report.ts';
import { besideLibrary } from '../library-classes.ts';
import { fileInfo, progressFilter, storedAt } from './files.ts';

/** The library reads most options when it needs them, so they are changed in place. */
const present =
  (name: string) =>
  ({ library }: DropZone, value: unknown): void => {
    // The cast to one known option name only satisfies the types; any option can be written here.
    library.options[name as 'method'] = value as string;
  };

/**
 * For options where an empty value means "not set": the library's default stays, as an empty text
 * would otherwise replace its message.
 */
const nonEmpty =
  (name: string) =>
  (zone: DropZone, value: unknown): void => {
    if (value) present(name)(zone, value);
  };

const properties: PropertyTable<DropZone, Properties> = {
  parallelUploads: present('parallelUploads'),
  maxFilesize: present('maxFilesize'),
  paramName: nonEmpty('paramName'),
  uploadMultiple: nonEmpty('uploadMultiple'),
  addRemoveLinks: present('addRemoveLinks'),
  // Only the selector is kept. The getter made in `build` looks for the node each time the library
  // asks.
  previewsContainer(zone, selector) {
    if (selector) zone.previews = selector;
  },
  // The library isn't told; `prepareChooser` reads this flag at the next click.
  clickable(zone, clickable) {
    zone.clickable = Boolean(clickable);
    zone.domObj.classList.toggle('dz-clickable', zone.clickable);
  },
  createImageThumbnails: present('createImageThumbnails'),
  maxThumbnailFilesize: present('maxThumbnailFilesize'),
  thumbnailWidth: present('thumbnailWidth'),
  thumbnailHeight: present('thumbnailHeight'),
  maxFiles: present('maxFiles'),
  acceptedFiles: nonEmpty('acceptedFiles'),
  autoProcessQueue: present('autoProcessQueue'),
  defaultMessage({ library, domObj }, text) {
    // The library writes this text into the form once, when it is made, so a later change has to
    // be put into the node as well.
    if (!text || text === library.options.dictDefaultMessage) return;
    library.options.dictDefaultMessage = text;
    domObj.querySelectorAll('.dz-message .dz-button')[0]!.innerHTML = text;
  },
  invalidFileTypeText: nonEmpty('dictInvalidFileType'),
  fileTooBigText: nonEmpty('dictFileTooBig'),
  responseErrorText: nonEmpty('dictResponseError'),
  cancelUploadText: nonEmpty('dictCancelUpload'),
  cancelUploadConfirmationText: nonEmpty('dictCancelUploadConfirmation'),
  removeFileText: nonEmpty('dictRemoveFile'),
  maxFilesExceededText: nonEmpty('dictMaxFilesExceeded'),
  serverUrl(zone, address) {
    if (address) zone.serverUrl = address;
  },
  headers: nonEmpty('headers'),
  className: besideLibrary('dropzone', 'dz-'),
};

/**
 * The library passes these DOM events on under their own names; each is told to the server side
 * under the name on the right.
 */
const drags = {
  drop: 'onDrop',
  dragstart: 'onDragStart',
  dragend: 'onDragEnd',
  dragenter: 'onDragEnter',
  dragover: 'onDragOver',
  dragleave: 'onDragLeave',
} as const;

/** An area onto which files are dropped; each is shown and uploaded. */
export class DropZone extends Element implements Record<keyof DropZoneOperations, unknown> {
  declare domObj: HTMLFormElement;
  declare library: Library;
  /** Where files go; without it, to the running app. */
  declare serverUrl?: string;
  /** The selector of the node that holds the previews. */
  declare previews?: string;
  declare clickable: boolean;
  /**
   * The number of each file from its adding to its removal. The library's file objects have no
   * such id.
   */
  declare ids: Map<DropzoneFile, number>;
  /** How many files there have been. */
  declare count: number;
  /**
   * Set before the library is destroyed; from then on `told` sends nothing.
   */
  declare closed?: boolean;

  override build(definition: WidgetDefinition): void {
    // The `declare` fields have no initial values, so they must be set before a property or an
    // event of the library uses them.
    Object.assign(this, { ids: new Map(), count: 0, clickable: true });
    const form = document.createElement('form');
    form.enctype = 'multipart/form-data';
    form.className = 'dropzone';
    this.domObj = form;
    form.addEventListener('click', () => this.prepareChooser(), true); // before the library opens it
    this.library = new Library(form, {
      // A function, so the address is worked out for each upload and a `serverUrl` set later still
      // counts.
      url: () => this.serverUrl ?? getRESTQueryString({ msgType: 'dropzone' }),
    });
    // The original is bound before the property is replaced; otherwise the replacement would call
    // itself.
    const submit = this.library.submitRequest.bind(this.library);
    this.library.submitRequest = (request, content, files, blocks) => {
      // An own address is used even offline, since it isn't the running app that would answer
      // there.
      if (isOffline() && !this.serverUrl) void this.handOver(request, content!, files);
      else submit(request, content, files, blocks);
    };
    // A photo that the browser can't draw is uploaded all the same.
    const emit = this.library.emit.bind(this.library);
    this.library.emit = (type: string, ...content: unknown[]) => {
      // The library emits the file first and the message second, so the message tells this case
      // apart. Swallowed here, it reaches neither the preview nor `onError`. The library is
      // returned because `emit` can be chained.
      const isUndrawn = type === 'error' && content[1] === this.library.options.dictThumbnailError;
      return isUndrawn ? this.library : emit(type, ...content);
    };
    // Previews may go to a node that is made later than this one.
    Object.defineProperty(this.library, 'previewsContainer', {
      // As long as no selector is set, or it matches nothing yet, previews go into the form
      // itself.
      get: () => (this.previews && document.querySelector(this.previews)) || form,
    });
    owned(this, () => {
      // The order matters: `destroy` removes all files, and each would otherwise be told as
      // `onRemoveFile`.
      this.closed = true; // the files leave without a word
      this.library.destroy();
    });
    this.parent.appendChildObject(this, form);
    this.updateElement(definition);
    this.attachEvents(definition.events);
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }

  /** The session in this page gets the files; the request is never sent. */
  private async handOver(request: XMLHttpRequest, content: FormData, files: DropzoneFile[]): Promise<void> {
    const { library } = this;
    let answer: string;
    try {
      answer = await sendFiles({ msgType: 'dropzone' }, content);
    } catch (error) {
      // The library's own path for failures marks the files and emits `error`, so `onError` is
      // told just as after a real request.
      library._handleUploadError(files, request, failureText(error));
      return;
    }
    // The user may have cancelled while the answer was awaited; going on would turn the files into
    // successes. They share one request, so the first speaks for all.
    if (files[0]!.status === Library.CANCELED) return;
    // Without a progress event the library takes the files as fully sent and reports 100, which
    // the progress filter always lets through.
    library._updateFilesUploadProgress(files, request);
    // This emits `success` with the answer as text; `storedAt` parses it there.
    library._finished(files, answer, undefined);
  }

  /** The library gives its chooser these settings only once. */
  private prepareChooser(): void {
    const { hiddenFileInput: chooser, options } = this.library;
    if (!chooser) return;
    const { maxFiles, acceptedFiles } = options;
    // A disabled file input opens no dialog when the library clicks it, which is how `clickable:
    // false` and the view editor keep it shut.
    chooser.disabled = !this.clickable || Client.mainFrame.isEditing();
    // No limit allows several files, and so does a limit of 5; with 1, or 0, the dialog offers a
    // single choice.
    chooser.multiple = maxFiles === null || maxFiles === undefined || maxFiles > 1;
    chooser.accept = acceptedFiles ?? '';
  }

  // ---- What the server side hears ----

  override attachEvents(names: string[] = []): void {
    const { library } = this;
    // Makes the sender for one event. Whether anybody listens is settled now, but whether the zone
    // is closed is asked at each sending.
    const told = (id: EventName): ((content?: unknown) => void) => {
      const isListened = takeEvent(names, id);
      return (content = {}) => {
        if (isListened && !this.closed) Client.mainFrame.sendEvents([eventOf(this, id, content)]);
      };
    };
    for (const [type, id] of Object.entries(drags)) {
      const tell = told(id);
      library.on(type, (event: DragEvent) => tell({ event: this.saveEvent(event) }));
    }
    const hearsClicks = names.includes('onFileClick');
    const [add, click, remove] = [told('onAddFile'), told('onFileClick'), told('onRemoveFile')];
    library.on('addedfile', (file) => {
      // The number must be there before `infoOf` reads it. The first file gets 1.
      this.ids.set(file, ++this.count);
      add({ file: this.infoOf(file) });
      const { previewElement: preview } = file;
      // A preview becomes a button only if its clicks are heard.
      if (!preview || !hearsClicks) return;
      actAsButton(preview);
      preview.addEventListener('click', (event) => {
        if (pressCounts(event)) click({ file: this.infoOf(file) });
      });
    });
    library.on('removedfile', (file) => {
      // Told first, since the number is gone after the next line.
      remove({ file: this.infoOf(file) });
      this.ids.delete(file);
    });
    const [processing, progressed] = [told('onProcessingFile'), told('onUploadProgress')];
    // One filter serves all files of the zone: a report of one file holds back those of the others
    // for half a second, except the ones at 100.
    const isDue = progressFilter();
    library.on('processing', (file: DropzoneFile) => processing({ file: this.infoOf(file) }));
    library.on('uploadprogress', (file: DropzoneFile, progress: number, bytesSent: number) => {
      if (isDue(progress, Date.now())) progressed({ file: this.infoOf(file), progress, bytesSent });
    });
    const [success, cancel, fail] = [told('onSuccess'), told('onCancel'), told('onError')];
    library.on('success', (file: DropzoneFile, answer: unknown) => {
      // Files sent in one request share its `xhr`, and the answer lists them in order. With two
      // files in a request the second has place 1 and gets the second entry; a file sent alone has
      // place 0.
      const together = library.files.filter(({ xhr }) => xhr === file.xhr);
      success({ ...this.infoOf(file), ...storedAt(answer, together.indexOf(file)) });
    });
    library.on('canceled', (file: DropzoneFile) => cancel({ info: this.infoOf(file) }));
    library.on('error', (file: DropzoneFile, errorMessage: unknown) => {
      // The library also calls it an error when the user ends an upload.
      if (file.status !== Library.CANCELED) fail({ fileInfo: this.infoOf(file), errorMessage });
    });
    const [reached, exceeded, done] = [
      told('onMaxFilesReached'),
      told('onMaxFilesExceeded'),
      told('onQueueComplete'),
    ];
    // Called without arguments, so that what the library passes along doesn't become the event's
    // content.
    library.on('maxfilesreached', () => reached());
    library.on('maxfilesexceeded', (file: DropzoneFile) => exceeded({ file: this.infoOf(file) }));
    library.on('queuecomplete', () => done());
    super.attachEvents(names);
  }

  /**
   * Valid only between `addedfile` and `removedfile`, while the file has its number.
   */
  private infoOf(file: DropzoneFile): object {
    return fileInfo(file, this.ids.get(file)!);
  }

  // ---- What it asks ----

  private tellIds(cbId: string, files: DropzoneFile[]): void {
    answer(
      this,
      cbId,
      files.map((file) => this.ids.get(file)),
    );
  }
  /**
   * Like the questions below, it is answered with numbers, not with descriptions of the files, for
   * example [2, 3] once file 1 has been removed.
   */
  getFiles(cbId: string): void {
    this.tellIds(cbId, this.library.files);
  }
  getAcceptedFiles(cbId: string): void {
    this.tellIds(cbId, this.library.getAcceptedFiles());
  }
  getRejectedFiles(cbId: string): void {
    this.tellIds(cbId, this.library.getRejectedFiles());
  }
  getQueuedFiles(cbId: string): void {
    this.tellIds(cbId, this.library.getQueuedFiles());
  }
  getUploadingFiles(cbId: string): void {
    this.tellIds(cbId, this.library.getUploadingFiles());
  }

  /**
   * An unknown number is ignored, as the file may have been removed already.
   */
  removeFile(id: number): void {
    const file = this.library.files.find((one) => this.ids.get(one) === id);
    if (file) this.library.removeFile(file);
  }
  /**
   * Without `all`, files that are being uploaded stay; with it their uploads are cancelled too.
   */
  removeAllFiles(all?: boolean): void {
    this.library.removeAllFiles(Boolean(all));
  }
  /**
   * Needed when `autoProcessQueue` is off. One call starts no more than `parallelUploads` allows,
   * and the rest goes on waiting.
   */
  processQueue(): void {
    this.library.processQueue();
  }

  /**
   * Shows a file that is already stored, without uploading it. It gets a number and is told as
   * `onAddFile` like any other.
   */
  showFile(
    name: string,
    size: number,
    address: string,
    { type = '', crossOrigin = '' }: { type?: string; crossOrigin?: string } = {},
  ): void {
    const { library } = this;
    // Accepted and successful from the start, so the library counts it among the accepted files
    // and never queues it.
    const file = {
      name,
      size,
      type,
      lastModified: Date.now(),
      accepted: true,
      status: Library.SUCCESS,
    } as DropzoneFile;
    // The library lists only files that come in its own way, so this one is added by hand;
    // otherwise `getFiles` and `removeFile` wouldn't find it.
    library.files.push(file);
    library.emit('addedfile', file);
    const { thumbnailWidth, thumbnailHeight, thumbnailMethod } = library.options;
    // The callback gets the picture as a data URL, or an event object if it failed to load; in
    // that case no thumbnail is shown.
    library.createThumbnailFromUrl(
      Object.assign(file, { dataURL: abs(address) }),
      thumbnailWidth,
      thumbnailHeight,
      thumbnailMethod,
      false,
      (picture) => typeof picture === 'string' && library.emit('thumbnail', file, picture),
      crossOrigin,
    );
    file.previewElement?.classList.add('dz-complete'); // no progress shows
  }
}
publish({ DropZone });
