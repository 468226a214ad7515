import jquery from 'jquery';

/** Puts jQuery on the page, where libraries look for it that don't ask for it by an import. */
Object.assign(globalThis, { jQuery: jquery });
