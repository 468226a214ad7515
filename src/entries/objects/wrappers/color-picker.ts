import '../../../client/wrappers/colour/color-picker.ts';
