import { documentServices } from '../documents/gateway.ts';
import './client/register.ts';
import { WebApiService } from './service/service.ts';

/** Lets other programs reach documents whose class is published, and documents live on REST servers. */
documentServices.webApiService = WebApiService;
