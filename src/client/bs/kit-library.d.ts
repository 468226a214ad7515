/** The grid kit brings no types: what the widgets use of it is told by kit.ts. */
declare module 'bootstrap' {}
