/**
 * Who sends which event. The host drops what a page says in somebody else's name; the app process, which can't tell a page
 * from the host, runs only what one of the two may send.
 */
type Sender =
  /** The client, on its user's behalf. */
  | 'page'
  | 'host'
  /** Whoever runs the process itself: the design environment, or the launcher and the shell of a phone. */
  | 'owner'
  /** The same, while a test is being recorded. */
  | 'recorder'
  /** Nobody: the framework calls these hooks. */
  | 'nobody';

const toSession: Readonly<Record<string, Sender>> = {
  defineStyle: 'page',
  popupBoxReturn: 'page',
  chgProp: 'page',
  onTerminate: 'page',
  onPause: 'page',
  onResume: 'page',
  onResize: 'page',
  onHistoryPop: 'page',
  onChangeViewport: 'page',
  onSetDeviceProperties: 'page',
  onIPAddress: 'page',
  onUpdateElementError: 'page',
  onDisconnectingGuest: 'page',
  closeAllGuests: 'page',
  feedbackCommand: 'page',
  isFeedbackEnabled: 'page',
  getFeedbackScreenshot: 'page',

  serverSessionCB: 'host',

  // The first lets one browser read passwords, the second moves every session of the process to another server.
  setTestAuto: 'owner',
  handleChangedAppParamOffline: 'owner',
  onCommand: 'owner',

  calculateTagResults: 'recorder',
  setTaggingData: 'recorder',
  saveTaggingData: 'recorder',
  saveTestAuto: 'recorder',
  initTestAuto: 'recorder',
  playTestAuto: 'recorder',
  stepForwardTestAuto: 'recorder',
  getTestProperties: 'recorder',

  onStart: 'nobody', // as the first event of a client it is handled before all others
  onConnectingClient: 'nobody',
  onParameterChange: 'nobody',
  onError: 'nobody',
};

/** Files come to a host by request: an event could name any file of the app as the sender's own. */
const toObjects: Readonly<Record<string, Sender>> = { onUpload: 'owner', onPreUpload: 'owner' };

/** The sender of an event of the session, or of one of its elements and plugins; theirs are the page's unless listed. */
export function senderOf(target: 'session' | 'object', id: string): Sender | undefined {
  const senders = target === 'session' ? toSession : toObjects;
  return Object.hasOwn(senders, id) ? senders[id] : undefined;
}
