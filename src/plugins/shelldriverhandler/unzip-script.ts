import { unpack } from '../../web/phone/unpack.ts';
import { unzip } from './unzip.ts';

unzip.unpack = unpack;
