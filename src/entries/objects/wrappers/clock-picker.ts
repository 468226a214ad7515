import '../../../client/wrappers/clock-picker.ts';
