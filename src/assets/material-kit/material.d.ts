/**
 * Makes this a module without exports, so material.js is imported only for its side effects, such
 * as setting window.componentHandler.
 */
export {};
