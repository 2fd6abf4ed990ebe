import { useTranslation } from 'react-i18next';
import { dismissToast, showErrorToastWithAction } from '#renderer/kit/toast.tsx';
import type { UnsavedText } from '#shared/notes/unsaved-text.ts';
import { richTextValueToMarkdown } from '#shared/rich-text/markdown.ts';
import { saveFailureMessage } from '#shared/rich-text/save-failure.ts';
import { parseStoredRichText, serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { registerPendingSave } from '../editor/pending-saves.ts';
import { getAccountDataApi } from '../shell/account-data.ts';
import type { AccountId } from '../shell/navigation/location.ts';
import { NoteBody } from './note-body.ts';
import { keepRevision } from './revisions-read.ts';

interface OpenBody {
  accountId: AccountId;
  noteId: string;
  body: NoteBody;
}

/** The texts that are on screen, and those that were left before they could be saved. */
const open = new Map<string, OpenBody>();

const keyOf = (accountId: AccountId, noteId: string) => JSON.stringify([accountId, noteId]);

/** The text of a note; the one that is still being saved when the note is opened again so soon. */
export function openBody(accountId: AccountId, noteId: string): NoteBody {
  const key = keyOf(accountId, noteId);
  const left = open.get(key)?.body;
  if (left?.draft) return left;
  const failureToast = `note-save-failed:${noteId}`;
  const body: NoteBody = new NoteBody(getAccountDataApi(accountId), noteId, {
    onFailure(error) {
      console.error(`[NoteBody] Could not save note ${noteId}:`, error);
      keepForNextPage(key, body);
      const retry = () => void body.flush().catch(() => {});
      showErrorToastWithAction(<SaveFailure error={error} />, <Retry />, retry, { id: failureToast });
    },
    onRecovered() {
      sessionStorage.removeItem(UNSAVED_TEXT + key);
      dismissToast(failureToast);
      if (!body.isShown) open.delete(key);
    },
    onSaved: (revision) => keepRevision(accountId, noteId, revision),
  });
  open.set(key, { accountId, noteId, body });
  const unsaved = sessionStorage.getItem(UNSAVED_TEXT + key);
  if (unsaved) body.change(parseStoredRichText(unsaved));
  return body;
}

/** The note is on screen until the answer is called. Its text then stays until it is saved. */
export function showBody(accountId: AccountId, noteId: string, body: NoteBody): () => void {
  body.isShown = true;
  return () => {
    body.isShown = false;
    const forget = () => {
      const key = keyOf(accountId, noteId);
      if (!body.isShown && !body.draft && open.get(key)?.body === body) open.delete(key);
    };
    // The editor may hand in its last change a moment later.
    const saved = body.flush().then(() => body.flush());
    void saved.then(forget, () => {});
  };
}

/** In the language of the moment, also after it has changed. */
function SaveFailure({ error }: { error: unknown }) {
  const { t } = useTranslation('memo');
  return saveFailureMessage(error, t);
}

function Retry() {
  return useTranslation('common').t('retry');
}

registerPendingSave(
  () => Promise.all([...open.values()].map(({ body }) => body.flush().catch(() => {}))),
  () => Promise.all([...open.values()].filter(({ body }) => body.draft).map(describe)),
);

async function describe({ accountId, noteId, body }: OpenBody): Promise<UnsavedText> {
  const note = await getAccountDataApi(accountId)
    .lectureNotes.getById(noteId)
    .catch(() => null);
  return { title: note?.title ?? '', markdown: richTextValueToMarkdown(body.draft) };
}

const UNSAVED_TEXT = 'unsaved-text:';

/** The page may be loaded anew at any moment: for another language, or after a crash. */
function keepForNextPage(key: string, { draft }: NoteBody): void {
  if (!draft) return;
  try {
    sessionStorage.setItem(UNSAVED_TEXT + key, serializeStoredRichText(draft));
  } catch (error) {
    console.error('[NoteBody] An unsaved text is too long to outlive this page:', error);
  }
}

/** Goes on saving what the page before this one couldn't. */
for (const key of Object.keys(sessionStorage)) {
  if (!key.startsWith(UNSAVED_TEXT)) continue;
  const [accountId, noteId] = JSON.parse(key.slice(UNSAVED_TEXT.length)) as [AccountId, string];
  openBody(accountId, noteId);
}
