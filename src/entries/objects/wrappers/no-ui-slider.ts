import '../../../client/wrappers/no-ui-slider.ts';
