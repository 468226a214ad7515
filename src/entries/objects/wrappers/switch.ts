import '../../../client/wrappers/switch.ts';
