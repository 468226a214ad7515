import { Crypt } from '../crypt/crypt.ts';
import { Papaparse } from '../csv.ts';
import { processServices } from '../core/services.ts';
import { cloud, type CloudFunctions } from '../device/cloud.ts';
import { csvPlace } from './csv-place.ts';
import './directory/directory.ts';
import './google/documents.ts';
import './google/gmail.ts';
import './html.ts';
import './images/image.ts';
import './mail/mailer.ts';
import { nodeEngine } from './node-crypt.ts';
import { printData, printURL } from './pages/pdf.ts';
import './pages/renderer.ts';
import { generateKeys, push } from './push/push.ts';
import './payments/stripe.ts';
import './pubsub.ts';
import { RemotePlugin } from './remote-plugin.ts';
import './secret-keeper.ts';

/** What only a server process can do: mails, pushes, pages printed to PDF, and cryptography at once. */
Object.assign(cloud, { push, generateKeys, printData, printURL } satisfies CloudFunctions);
Crypt.engine = nodeEngine;
Papaparse.place = csvPlace;
processServices.plugins = RemotePlugin;
