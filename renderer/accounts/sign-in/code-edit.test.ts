/*
 * Checks the edits of a sign-in code as one table, whose rows hold the finished result of a call
 * next to the code and box expected from it.
 */
import { expect, test } from 'vitest';
import { pasteDigits, removeDigit, typeDigits } from './code-edit.ts';

// In the row with '3-4 5678' the digits 345678 are written from index 1 after the 1, and 1345678
// is cut to 134567.
test.each([
  ['a digit moves on', typeDigits('12', 2, '3'), '123', 3],
  ['the last box keeps the focus', typeDigits('12345', 5, '6'), '123456', 5],
  ['a digit past the end lands at the end', typeDigits('12', 4, '3'), '123', 5],
  ['a digit is replaced', typeDigits('123456', 1, '9'), '193456', 2],
  ['a box that gets several fills the next ones', typeDigits('12', 1, '3-4 5678'), '134567', 5],
  ['letters are no digits', typeDigits('12', 2, 'x'), undefined, undefined],
  ['a pasted code begins in the first box', pasteDigits(' 123-456 78'), '123456', 5],
  ['a short one ends where it ends', pasteDigits('code 42'), '42', 1],
  ['there is nothing to paste', pasteDigits('none'), undefined, undefined],
  ['later digits move up', removeDigit('123456', 1), '13456', 1],
  ['an empty box takes the digit before', removeDigit('123', 3), '12', 2],
  ['before the first there is none', removeDigit('', 0), undefined, undefined],
])('%s', (_name, edit, code, box) => {
  // A null edit turns into two undefined values here.
  expect([edit?.code, edit?.box]).toEqual([code, box]);
});
