import '../setup/client-page.ts';
import '../../src/client/base/webrtc/webrtc.ts';

/** A client that can call. */
