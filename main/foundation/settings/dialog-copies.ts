import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { coreDialogTexts } from '#resources/texts/core-dialogs.ts';
import { getSupportedUserLanguage } from './language.ts';

type Program = Pick<DesktopProcess, 'locale' | 'preferredLanguages'>;

/** What the core's own dialogs say, in the language that the user reads Orvo in. */

export const getLegacyKeywordRecoveryCopy = (program: Program) =>
  coreDialogTexts('legacyKeywordRecovery', getSupportedUserLanguage(program));

export const getLocalAccountDataCopy = (program: Program) =>
  coreDialogTexts('localAccountData', getSupportedUserLanguage(program));

export const getAuthStartupDialogCopy = (program: Program) =>
  coreDialogTexts('authStorageStartup', getSupportedUserLanguage(program));
