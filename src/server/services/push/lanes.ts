import { Lanes } from '../../../shared/queue.ts';

/** So many requests to push services run at once: news goes to all members in the same moment. */
export const lanes = new Lanes(20);
