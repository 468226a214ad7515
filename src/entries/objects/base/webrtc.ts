import '../../../client/base/webrtc/webrtc.ts';
