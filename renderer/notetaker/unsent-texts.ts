import { describeUnsaved } from '#renderer/documents/describe-unsaved.ts';
import { registerPendingSave } from '#renderer/documents/pending-saves.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { hasCode } from '#shared/coded-error.ts';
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

/**
 * Writes a text into a note that has no editor for it. Tried until the core has taken it or the note is gone; whoever
 * quits meanwhile waits for it, or hears what is lost.
 */
export function sendText(accountId: AccountId, noteId: string, text: UnsentText, onEnd = () => {}): void {
  let isSent = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const send = async () => {
    clearTimeout(timer);
    try {
      await getAccountDataApi(accountId).meetingNotes.userEdit({ noteId, ...text });
    } catch (error) {
      if (!hasCode(error, 'note_access_revoked')) {
        timer = setTimeout(() => {
          sending = send();
        }, RETRY_MS);
        return;
      }
    }
    isSent = true;
    onEnd();
    stop();
  };
  let sending = send();
  const stop = registerPendingSave(
    () => {
      // What is on its way already would be written a second time.
      sending = sending.then(() => (isSent ? undefined : send()));
      return sending;
    },
    async () => {
      if (isSent) return [];
      // Only here: the window's first frame waits for this file.
      const { richTextValueToMarkdown } = await import('#shared/rich-text/markdown.ts');
      return [await describeUnsaved(accountId, noteId, richTextValueToMarkdown(text.content))];
    },
  );
}

/** Hands over what the page before this one couldn't. */
export function sendLeftTexts(): void {
  for (const key of Object.keys(sessionStorage)) {
    if (!key.startsWith(UNSENT_TEXT)) continue;
    const [accountId, noteId] = JSON.parse(key.slice(UNSENT_TEXT.length)) as [AccountId, string];
    const text = JSON.parse(sessionStorage.getItem(key) ?? '') as UnsentText;
    sendText(accountId, noteId, text, () => sessionStorage.removeItem(key));
  }
}
