import type { UnsavedText } from '#shared/notes/unsaved-text.ts';
import { getAccountDataApi } from '../shell/account-data.ts';
import type { AccountId } from '../shell/navigation/location.ts';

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
