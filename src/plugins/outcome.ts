import { failureValue } from '../shared/failure-text.ts';

/** For questions that a phone answers by succeeding or failing. */
export const succeeds = (work: Promise<unknown>): Promise<boolean> =>
  work.then(
    () => true,
    () => false,
  );

/** For apps that tell a failure by its value: it is a result like any other. */
export const eitherWay = (work: Promise<unknown>): Promise<unknown> => work.catch(failureValue);
