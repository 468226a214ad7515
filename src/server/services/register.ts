import { Crypt } from '../crypt/crypt.ts';
import { cloud, type CloudFunctions } from '../device/cloud.ts';
import './mail/mailer.ts';
import { nodeEngine } from './node-crypt.ts';
import { printData, printURL } from './pdf/pdf.ts';
import { generateKeys, push } from './push/push.ts';

/** What only a server process can do: mails, pushes, pages printed to PDF, and cryptography at once. */
Object.assign(cloud, { push, generateKeys, printData, printURL } satisfies CloudFunctions);
Crypt.engine = nodeEngine;
