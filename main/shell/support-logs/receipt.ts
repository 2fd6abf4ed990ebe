/*
 * Checks at run time that unknown data is a receipt, for replies of the service and for the state
 * file alike.
 */
import type { SupportLogReceipt } from '#bridge/contract/support.ts';

/**
 * LOG-TEST2222 fits; LOG-ABCDEFG1 does not, because of its 1.
 */
const CODE = /^LOG-[A-Z2-9]{8}$/;
const NAMES: readonly unknown[] = ['main.log', 'main.old.log'];
const STATUSES: readonly unknown[] = ['attached', 'missing', 'empty', 'read_error'];

export function isSupportLogReceipt(value: unknown): value is SupportLogReceipt {
  if (typeof value !== 'object' || value === null) return false;
  const { code, files, expiresAt } = value as Record<string, unknown>;
  // A date that has passed is still valid here, and so is an empty list of files.
  return (
    typeof code === 'string' &&
    CODE.test(code) &&
    typeof expiresAt === 'string' &&
    !Number.isNaN(Date.parse(expiresAt)) &&
    Array.isArray(files) &&
    files.every((file) => NAMES.includes(file?.name) && STATUSES.includes(file?.status))
  );
}
