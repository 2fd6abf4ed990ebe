import { ERROR_CODES, type ErrorCode } from './error-codes.ts';

/**
 * A failure that somebody answers in a way of its own. The code says which, over the bridge, too; the message is for
 * people, and the code itself where there is nothing to add.
 */
export class CodedError<Code extends ErrorCode = ErrorCode> extends Error {
  readonly code: Code;

  constructor(code: Code, message: string = code, options?: ErrorOptions) {
    super(message, options);
    this.code = code;
  }
}

export function hasCode(error: unknown, ...codes: readonly ErrorCode[]): boolean {
  const code = errorCodeOf(error);
  return code !== undefined && codes.includes(code);
}

const known: ReadonlySet<unknown> = new Set(ERROR_CODES);

/** Nothing for the codes of others, such as those of the file system. */
export function errorCodeOf(error: unknown): ErrorCode | undefined {
  const code = typeof error === 'string' ? error : (error as { code?: unknown } | null | undefined)?.code;
  return known.has(code) ? (code as ErrorCode) : undefined;
}

/** What is told of a failure in an answer or an event. */
export interface FailureDetails {
  error: string;
  errorCode?: ErrorCode;
}

/** Of an error, or of a text, which may be a code; `otherwise` is for one without a word. */
export function failureDetails(error: unknown, otherwise = ''): FailureDetails {
  const message = error instanceof Error ? error.message : String(error ?? '');
  const errorCode = errorCodeOf(error);
  return { error: message || otherwise, ...(errorCode && { errorCode }) };
}

/** How an operation answers that doesn't fail itself. */
export type FailureAnswer = { success: false } & FailureDetails;

export const failureAnswer = (error: unknown, otherwise?: string): FailureAnswer => ({
  success: false,
  ...failureDetails(error, otherwise),
});
