import { CodedError } from '#shared/coded-error.ts';

/**
 * Keeps two kinds of long work off the same note at once. The locks live in memory only: work that ends with the
 * process holds nothing.
 */

export type NoteWorkKind = 'recording' | 'transcription' | 'move';

/** Null is the store of the signed-out device, undefined a caller outside any account. */
export type NoteWorkAccount = string | null | undefined;

interface Owner {
  readonly kind: NoteWorkKind;
}

const accounts = new Map<NoteWorkAccount, Map<string, Owner>>();

/** Locks all the notes or none; the result unlocks them. */
export function acquireNoteWork(
  account: NoteWorkAccount,
  noteIds: readonly string[],
  kind: NoteWorkKind,
): () => void {
  const ids = [...new Set(noteIds)];
  if (ids.some((id) => typeof id !== 'string' || id.trim() === ''))
    throw new CodedError('note_work_invalid_identity');

  const locks = accounts.get(account) ?? new Map<string, Owner>();
  if (ids.some((id) => locks.has(id))) throw new CodedError('note_work_active');
  if (ids.length === 0) return () => {};

  const owner: Owner = { kind };
  for (const id of ids) locks.set(id, owner);
  accounts.set(account, locks);

  return () => {
    // After the first call another owner may hold the same notes.
    for (const id of ids) if (locks.get(id) === owner) locks.delete(id);
    if (locks.size === 0 && accounts.get(account) === locks) accounts.delete(account);
  };
}
