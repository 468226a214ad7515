export const settings = {
  /** What browser tabs and screen readers call the app, and the language in which they read it. */
  name: 'Books',
  language: 'en',
  /** The name under which launchers keep the app, and what they show of it. */
  onPhones: { name: 'Books', title: 'Books', header: 'A shelf for all of us' },
  /** The picture with which launchers start, as a file seen from here. */
  logo: 'resources/logo.svg',
};
