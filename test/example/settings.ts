export const settings = {
  /** What browser tabs and screen readers call the app. */
  name: 'Books',
  /** The name under which launchers keep the app, and what they show of it. */
  onPhones: { name: 'Books', title: 'Books', header: 'A shelf for all of us' },
};
