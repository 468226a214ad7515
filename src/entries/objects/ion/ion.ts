import '../../../client/ion/install.ts';

/** The mobile widget family. */
