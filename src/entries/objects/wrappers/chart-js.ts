import '../../../client/wrappers/chart/chart-js.ts';
