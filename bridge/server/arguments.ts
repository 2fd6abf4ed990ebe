import { type BaseIssue, safeParse } from 'valibot';
import type { Operation } from '#bridge/contract/operation.ts';

export class InvalidArgumentsError extends Error {
  override readonly name = 'InvalidArgumentsError';
  readonly code = 'INVALID_ARGUMENTS';
}

/** The arguments as the operation's schemas let them through. Failures never quote them: they may be what a user wrote. */
export function checkArguments(name: string, { schemas }: Operation, args: readonly unknown[]): unknown[] {
  return schemas.map((schema, index) => {
    const result = safeParse(schema, args[index], { abortEarly: true });
    if (result.success) return result.output;
    throw new InvalidArgumentsError(`${name}, argument ${index + 1}${complaint(result.issues[0])}`);
  });
}

function complaint({ path, input, expected, message, received }: BaseIssue<unknown>): string {
  const place = path?.map(({ key }) => `.${String(key)}`).join('') ?? '';
  if (input === undefined) return `${place} is missing`;
  // A check that has no message of its own quotes what it got.
  const wish = expected ?? (message.includes(received) ? 'valid' : message);
  return `${place} must be ${wish}, not ${kindOf(input)}`;
}

function kindOf(value: unknown): string {
  if (value === null) return 'null';
  return Array.isArray(value) ? 'a list' : typeof value;
}
