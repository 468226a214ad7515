import { publish } from '../../server/core/namespace.ts';
import { MainPage } from './main-page.ts';

/** The club's root page. */
export class Main extends MainPage {}
publish('Main', Main);
