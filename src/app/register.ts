import { state } from '../server/core/process/state.ts';
import { setSessionClass } from '../server/core/session/session.ts';
import './schema/db-corvalle.ts';
import { ClubSession } from './session.ts';
import './screens/welcome.ts';
import { defineValueLists } from './values/define-lists.ts';

/** The club's classes, in the order in which they are loaded. */
setSessionClass(ClubSession);
defineValueLists();
state.info = { id: 'club', buildName: 'club' };
