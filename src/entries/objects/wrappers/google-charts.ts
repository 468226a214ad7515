import '../../../client/wrappers/hosted-chart/google-charts.ts';
