import { describeWebApi } from './journey.ts';

describeWebApi();
