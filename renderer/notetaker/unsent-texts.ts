import { describeUnsaved } from '#renderer/documents/describe-unsaved.ts';
import { registerPendingSave } from '#renderer/documents/pending-saves.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { hasCode } from '#shared/coded-error.ts';
import { richTextValueToMarkdown } from '#shared/rich-text/markdown.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';

/**
 * What the user wrote and the core would not take, for the page after this one: pages are loaded anew for another
 * language, or after a crash.
 */
interface UnsentText {
  /** The text that it was made from, so that what others write meanwhile stays. */
  base: RichTextValue;
  content: RichTextValue;
}

const UNSENT_TEXT = 'unsent-text:';
const RETRY_MS = 5000;

const keyOf = (accountId: AccountId, noteId: string) => UNSENT_TEXT + JSON.stringify([accountId, noteId]);

export function keepForNextPage(accountId: AccountId, noteId: string, text: UnsentText): void {
  try {
    sessionStorage.setItem(keyOf(accountId, noteId), JSON.stringify(text));
  } catch (error) {
    console.error('[LiveNote] An unsent text is too long to outlive this page:', error);
  }
}

export function forgetForNextPage(accountId: AccountId, noteId: string): void {
  sessionStorage.removeItem(keyOf(accountId, noteId));
}

/** Hands over what the page before this one couldn't. */
export function sendLeftTexts(): void {
  for (const key of Object.keys(sessionStorage)) {
    if (!key.startsWith(UNSENT_TEXT)) continue;
    const [accountId, noteId] = JSON.parse(key.slice(UNSENT_TEXT.length)) as [AccountId, string];
    const text = JSON.parse(sessionStorage.getItem(key) ?? '') as UnsentText;
    let isSent = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const send = async () => {
      clearTimeout(timer);
      try {
        await getAccountDataApi(accountId).meetingNotes.userEdit({ noteId, ...text });
      } catch (error) {
        if (!hasCode(error, 'note_access_revoked')) {
          timer = setTimeout(send, RETRY_MS);
          return;
        }
      }
      isSent = true;
      sessionStorage.removeItem(key);
      stop();
    };
    const stop = registerPendingSave(send, async () =>
      isSent ? [] : [await describeUnsaved(accountId, noteId, richTextValueToMarkdown(text.content))],
    );
    void send();
  }
}
