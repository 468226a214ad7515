/** What the app is called, in browser tabs. */
export const settings = { name: 'Books' };
