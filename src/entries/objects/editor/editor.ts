import { install } from '../../../client/editor/install.ts';

/** The view editor, which the design environment loads into the app's page. */
install();
