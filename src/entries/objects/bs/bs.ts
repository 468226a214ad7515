import { install } from '../../../client/bs/install.ts';

/** The widget family of the grid kit. */
install();
