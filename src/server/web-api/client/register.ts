import { documentServices } from '../../documents/gateway.ts';
import { WebApiEndpoint } from './endpoint.ts';
import './vessany.ts';

/** Gives the documents whose class names a REST server their way there. */
documentServices.endpoint = (session, options) => WebApiEndpoint.getDefaultInstance(session, options);
