import { setPlatform } from '../../../client/ion/platform.ts';

setPlatform('ios');
