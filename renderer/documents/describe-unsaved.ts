import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import type { UnsavedText } from '#shared/notes/unsaved-text.ts';

/** What the core can still show the user of a text that no save has taken. */
export async function describeUnsaved(
  accountId: AccountId,
  noteId: string,
  markdown: string,
): Promise<UnsavedText> {
  const note = await getAccountDataApi(accountId)
    .lectureNotes.getById(noteId)
    .catch(() => null);
  return { title: note?.title ?? '', markdown };
}
