import '../../../client/wrappers/qr-code.ts';
