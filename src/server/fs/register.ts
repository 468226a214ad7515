import { processServices, type FileSystem } from '../core/services.ts';
import { FS } from './fs.ts';
import { setPlace, type FilePlace } from './place.ts';
import { RemoteFS } from './remote-fs.ts';
import { Xml } from './xml.ts';

/** Lets the process keep its files in a place, and hands the core what it needs of files. */
export function keepFiles(place: FilePlace): void {
  setPlace(place);
  processServices.createFiles = (options) => FS.createFS(options) as unknown as FileSystem;
  processServices.parseXml = (text) => Xml.parse(undefined, text);
  processServices.files = RemoteFS;
}
