import { emulations } from '../../shared/bridge/emulation.ts';
import { answering, yes, type Answers } from '../fixed-answers.ts';

emulations['Sms'] = answering({ send: () => 'OK', hasPermission: yes } satisfies Answers<'sms'>);
