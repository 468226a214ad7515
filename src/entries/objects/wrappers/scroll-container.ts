import '../../../client/wrappers/scroll/scroll-container.ts';
