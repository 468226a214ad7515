import * as documents from '../../documents/refusal.ts';

/** What the web API says when it refuses something. "|1" and "|2" stand for what it was. */

export interface ErrorType {
  readonly code: number;
  readonly message: string;
}

/** Other programs go by the codes, and apps by the names, which are spelt as they are. */
export const errorTypes = {
  unknownError: { code: -1, message: 'Unknown error' },
  malformedRequest: { code: -2, message: 'Malformed request' },
  notImplemented: { code: -3, message: "Request type not implemented: '|1'" },
  notAcceptable: { code: -4, message: "Not acceptable: '|1'" },
  missingMedatada: { code: 1, message: 'Unable to read Web API metadata' },
  disabledService: { code: 2, message: "Class '|1' does not have a Web API service" },
  unexpectedKeyPredicate: {
    code: 3,
    message: 'Key predicates are expected only for document loading or for non-static method calls',
  },
  badBody: { code: 4, message: "Body type 'application/json' was expected: found '|1'" },
  unexpectedBody: { code: 5, message: 'Body is only expected for save operations' },
  missingBody: { code: 6, message: 'Missing body' },
  unknownProperty: { code: 7, message: "Property '|1' is unknown" },
  noKeyProperty: { code: 8, message: "Property '|1' is not a primary key" },
  missingPropertyKey: { code: 9, message: "Property key '|1' is missing" },
  badValueProperty: { code: 10, message: "|2 is not a valid value for property '|1'" },
  unknownMethod: { code: 11, message: "Method '|1' is unknown" },
  notAllowedMethod: { code: 12, message: "Method '|1' is not allowed when invoking Web APIs" },
  wrongMethod: { code: 13, message: "Invoking method '|1' requires a POST request" },
  unknownParameter: { code: 14, message: "Parameter '|1' is unknown" },
  badValueParameter: { code: 15, message: "|2 is not a valid value for parameter '|1'" },
  unknownOption: { code: 16, message: "Option '|1' is unknown" },
  badValueOption: { code: 17, message: "|2 is not a valid value for option '|1'" },
  missingKeyPredicate: { code: 18, message: 'A key predicate has to say which document is meant' },
} as const satisfies Record<string, ErrorType>;

/** Ends the checks of a request with this answer. */
export class ApiRefusal extends Error {
  readonly status: number;
  readonly type: ErrorType;
  readonly args: readonly unknown[];

  constructor(status: number, type: keyof typeof errorTypes, ...args: unknown[]) {
    super(type);
    this.status = status;
    this.type = errorTypes[type];
    this.args = args;
  }
}

/** The app does not want it: for whoever runs it, nothing has gone wrong. */
export const isRefused = (error: unknown): error is Error =>
  error instanceof documents.Refusal || error instanceof documents.Forbidden;
