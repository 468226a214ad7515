const name = 'Brezzalta ASD';
const maker = 'Tarsa srl';

/** Addresses and names of the club and of what its screens open. Whoever runs another club changes them here. */
export const settings = {
  /** What browser tabs and screen readers call the app, and the language in which they read it. */
  name,
  language: 'it',
  /** What browsers show while the app can't be reached. */
  pageWords: {
    'Just a moment': 'Un momento',
    'The app is being updated, or too many people use it.':
      "L'app si sta aggiornando, oppure la usano troppe persone.",
    'This page tries again by itself in a minute.': 'Questa pagina riprova da sola tra un minuto.',
  },
  /** The name under which launchers keep the app, and what they show of it. */
  onPhones: { name: 'CorvalleApp', title: 'CorvalleApp', header: maker },
  /** Which of the app's parameters phones get, too. Whoever asks the host can read them. */
  phoneParameters: ['gmapKey', 'mapTiles'],
  /** The picture with which launchers start, as a file seen from here. */
  logo: '../assets/resources/CVR-Full-color.svg',
  /** The server with which phones synchronize, unless the parameter "syncServerUrl" names another, and its app there. */
  cloudUrl: '',
  cloudApp: 'club',
  /** The number of the club's project with Android's push service. It is no secret. */
  pushProject: '000000000000',
  /** Shows the way to a place on the map. */
  directionsUrl: 'https://www.google.com/maps/dir/',
  /** What maps show before there is a place on them. */
  mapCenter: { lat: 45.88, lng: 9.62 },
  /** The service that follows rides live; its address shows what a link to it looks like. */
  liveTrackingUrl: 'https://live.example.org/',
  /** Who has made the app. */
  maker,
  makerUrl: 'https://www.example.org/',
  /** The club's statute, as a PDF document. */
  statuteUrl: 'https://www.example.org/statuto.pdf',
  /** What screens, letters and forms say of the club. One with a single name writes that five times. */
  club: {
    name,
    /** In the profile's greeting, and above the forms. */
    everydayName: 'Brezzalta',
    /** Above questions and pushes, and as the sender of most letters. */
    shortName: 'CVR',
    /** As the sender of a new password. */
    longName: 'Lerona Corvalle',
    /** On the virtual card, and in the letters about orders. */
    group: 'Morvisco',
    address: 'Via dei Larici 1, 24000 Brezzalta (BG)',
    taxCode: '00000000000',
    vatNumber: '00000000000',
    email: 'club@example.org',
  },
  /** What members call its two grounds. */
  venues: { Valdessa: 'Valdessa', Quarzeno: 'Quarzeno' },
};
