import { failureText } from '../../../shared/failure-text.ts';

/** Analytics never fails for the app or its user: its troubles are lines on the console. */
export const report = (operation: string, error: unknown): void =>
  console.error(`App.Analytics.${operation} - ${failureText(error)}`);
