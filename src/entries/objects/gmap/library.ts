import { loadLibrary } from '../../../client/wrappers/map/load-library.ts';

loadLibrary((document.currentScript as HTMLScriptElement).src);
