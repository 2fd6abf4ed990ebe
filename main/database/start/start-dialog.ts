import { databaseStartTexts } from '#resources/texts/database-start.ts';
import type { SupportedUiLanguage } from '#shared/ui-language.ts';
import {
  DatabaseStartupHaltError,
  type DialogCopy,
  isOlderVersionConflict,
  type StartupDialogKind,
} from './halt-error.ts';

const REASON_LENGTH = 120;

/** What the dialog of a failed start says. Only a database of a newer Orvo is helped by an update. */
export function getStartupFailureDialogCopy(
  error: unknown,
  fallbackKind: StartupDialogKind,
  language: SupportedUiLanguage,
): DialogCopy & { offerUpdate: boolean } {
  const halt = error instanceof DatabaseStartupHaltError ? error : null;
  const kind = halt?.kind ?? (isOlderVersionConflict(error) ? 'olderVersionConflict' : fallbackKind);
  const copy = halt?.dialogCopy ?? databaseStartTexts[language][kind];
  if (kind === 'newerDatabase') return { ...copy, offerUpdate: true };

  const reason = (error instanceof Error ? error.message : String(error)).split('\n', 1)[0] ?? '';
  return { ...copy, detail: `${copy.detail}\n\n(${reason.slice(0, REASON_LENGTH)})`, offerUpdate: false };
}
