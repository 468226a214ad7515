import { useDatabase } from '../setup/database.ts';
import { describeWebApi } from './journey.ts';

process.env['LIBRARY_DATABASE'] = useDatabase().url;
describeWebApi();
