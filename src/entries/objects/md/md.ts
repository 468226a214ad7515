import { install } from '../../../client/md/install.ts';

/** The widget family of the material kit. */
install();
