/** What finds and calls other browsers; the call widget brings it too. */
import '../../../client/base/webrtc/peer.ts';
