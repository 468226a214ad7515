import { install } from '../../../client/ion/install.ts';

/** The mobile widget family. */
install();
