import '../../../client/wrappers/signature-pad.ts';
