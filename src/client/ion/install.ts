import './platform.ts';

/** Brings the family into the page. */
