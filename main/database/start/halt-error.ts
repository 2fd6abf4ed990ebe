import { hasCode } from '#shared/coded-error.ts';

export type StartupDialogKind = 'generic' | 'recovery' | 'olderVersionConflict' | 'newerDatabase';

export interface DialogCopy {
  readonly title: string;
  readonly message: string;
  readonly detail: string;
}

/** Stops the start of the program with a dialog, given by its kind or by its texts. */
export class DatabaseStartupHaltError extends Error {
  override readonly name = 'DatabaseStartupHaltError';
  readonly kind: StartupDialogKind;
  readonly dialogCopy: DialogCopy | null;

  constructor(dialog: StartupDialogKind | DialogCopy, message?: string) {
    super(message ?? (typeof dialog === 'string' ? dialog : dialog.message));
    this.kind = typeof dialog === 'string' ? dialog : 'generic';
    this.dialogCopy = typeof dialog === 'string' ? null : dialog;
  }
}

/** An older build wrote to a database that a newer one had already changed. */
export function isOlderVersionConflict(error: unknown): boolean {
  return hasCode(error, 'channel_schema_ambiguous_tables', 'channel_schema_ambiguous_columns');
}
