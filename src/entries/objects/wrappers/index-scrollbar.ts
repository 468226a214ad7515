import '../../../client/wrappers/index-scrollbar.ts';
