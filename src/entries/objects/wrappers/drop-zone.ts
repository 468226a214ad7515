import '../../../client/wrappers/drop-zone/drop-zone.ts';
