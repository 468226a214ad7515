import '../../../client/wrappers/progress-bar.ts';
