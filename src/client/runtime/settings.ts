/** What the page needs to know of the world around it. A page may set other values before the start. */
export const settings = {
  /** The page that the host sends a browser to. */
  onlinePage: 'client.html',
  /** Its variant that loads the sources one by one. */
  sourcesPage: 'client-sources.html',
  /** Where a guest's browser goes when the owner of the session has ended their call. */
  exitAddress: 'about:blank',
  /** Answers with the caller's public address as plain text. */
  addressEcho: 'https://api.ipify.org',
  /** Carries calls between browsers that can't reach each other; without a user none does. */
  callRelay: { address: '', user: '', credential: '' },
  appleMaps: 'https://maps.apple.com',
  map: {
    /** The script of the hosted map service, for apps that have a key. */
    service: 'https://maps.googleapis.com/maps/api/js',
    /** Where the others get the pictures of which a map is made, and whom they thank for them. */
    tiles: 'https://tile.openstreetmap.org/{z}/{x}/{y}.png',
    credit:
      '© <a href="https://www.openstreetmap.org/copyright" target="_blank" rel="noopener">OpenStreetMap</a>',
  },
};
