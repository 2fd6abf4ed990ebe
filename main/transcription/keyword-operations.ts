/*
 * Answers what windows ask about keywords: reading and saving those of notes, reading those
 * inherited from folders, getting the text of slides, and letting an AI model pick keywords from a
 * text. Stored keywords go through `contextStore`, while an extraction only returns its result and
 * saves nothing. Failures reach the window in different ways: some requests reject, some are
 * logged and answered with a fallback, and slides answer with a failure object.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { currentAccount } from '#main/accounts/current-account.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { captureDataStore } from '#main/database/store/swappable-data-store.ts';
import type { App } from '#main/foundation/app.ts';
import { getLegacyKeywordRecoveryCopy } from '#main/foundation/settings/dialog-copies.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { getExtraAiModel } from '#main/models/extra-ai.ts';
import { isExpectedAiUserActionError } from '#main/models/failures/ai-error.ts';
import { getOrvoRequestOptions } from '#main/models/request-options.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { contextStore } from '#main/notes/keywords/context-store.ts';
import {
  readAncestorFolderKeywords,
  readInheritedFolderKeywords,
} from '#main/notes/keywords/keyword-prompt.ts';
import { getCombinedSlidesTextForNote } from '#main/notes/slides/slides-text.ts';
import type { DesktopWindow } from '#platform/desktop/desktop.ts';
import { CodedError, failureAnswer } from '#shared/coded-error.ts';
import { noteTitleOrFallback } from '#shared/notes/note-title.ts';

type Needs = Pick<App, 'program' | 'desktop' | 'windowOf'>;

/**
 * Limits the model's answer, not the text that is sent to it.
 */
const MAX_KEYWORD_TOKENS = 2_000;

const EXTRACTION_SYSTEM_PROMPT = `You pick out keywords that help speech recognition write a lecture or a meeting down right.

Choose words that are rare in everyday speech and likely to be said aloud: technical terms, names of people, products and places, abbreviations. Keep the spelling and the language of the text.`;

/**
 * The text is appended directly, so the blank line at the end is what separates it from the
 * instruction.
 */
const EXTRACTION_USER_PROMPT = `List the most important 30 keywords of the following text, or fewer when there are fewer. Answer only with the keywords on one line, separated by commas.

`;

/** What windows may ask about the keywords of notes and folders. */
export function setupKeywordHandlers(needs: Needs): void {
  createDomainHandlers('context', {
    // A failure isn't "no keywords": the user would write over those that are stored.
    getContext: (_caller, noteId) => contextStore.getContext(noteId),
    // A failed save doesn't reject: the window learns of it only from the answer false.
    saveContext: (_caller, noteId, context) =>
      contextStore
        .saveContext(noteId, context)
        .then(() => true)
        .catch(orElse('Failed to save context', false)),
    // Here a failure does look like an empty list; the cause is only in the log.
    getAllContexts: (_caller, noteId) => listContexts(noteId).catch(orElse('Failed to get all contexts', [])),
    getInheritedKeywords: (_caller, noteId) => readInheritedFolderKeywords(noteId),
    getFolderInheritedKeywords: (_caller, folderId) => readAncestorFolderKeywords(folderId),
    extractPdfText: (_caller, noteId) => readSlidesText(noteId),
    extractContext: (_caller, text) => extractKeywords(text),
    // The store is given the question as a callback, and the window to show it on is looked up
    // only when that callback runs.
    restorePrevious: ({ sender }, noteId) =>
      contextStore.restorePreviousContext(noteId, () =>
        confirmRestoring(needs, needs.windowOf(sender), noteId),
      ),
  });
}

/**
 * Makes a handler for `catch` that logs the error under `what` and turns the rejection into
 * `answer`.
 */
function orElse<T>(what: string, answer: T): (error: unknown) => T {
  return (error) => {
    console.error(`[Transcription IPC] ${what}:`, error);
    return answer;
  };
}

/**
 * Leaves out the note `except`; with null or undefined nothing is left out, since the keys are
 * strings.
 */
async function listContexts(except: string | null | undefined) {
  const { lectureNotes } = DatabaseService.getInstance();
  const contexts = Object.entries(await contextStore.getAllContexts()).filter(
    ([noteId]) => noteId !== except,
  );
  // Keywords whose note isn't found become an empty array, which `flat` drops. One lookup that
  // rejects makes the whole list fail.
  const listed = await Promise.all(
    contexts.map(async ([noteId, context]) => {
      const note = await lectureNotes.getLectureNoteById(noteId);
      return note ? [{ noteId, title: noteTitleOrFallback(note.title), context }] : [];
    }),
  );
  // Descending by id, compared as text: "9" comes before "10". Ids are object keys and so can't be
  // equal, which is why there is no case for 0.
  return listed.flat().sort((one, other) => (one.noteId < other.noteId ? 1 : -1));
}

async function readSlidesText(noteId: string) {
  try {
    const text = await getCombinedSlidesTextForNote(captureDataStore(), noteId);
    // Trimming only tests for blank text; the text is handed on as it was read. Blank slides get
    // the same kind of answer as a failed reading.
    return text.trim()
      ? ({ success: true, text } as const)
      : failureAnswer(new CodedError('slides_without_text', 'No slides found'));
  } catch (error) {
    console.error('[Transcription IPC] PDF text extraction failed:', error);
    return failureAnswer(error, 'PDF extraction failed');
  }
}

async function extractKeywords(text: string): Promise<string> {
  // Blank text is answered without asking the model.
  if (!text.trim()) return '';
  console.log(
    '[Transcription IPC] Context extraction - Model preference:',
    settingsStorage.get('modelPreferences', 'extra.modelId'),
  );
  try {
    const model = getExtraAiModel();
    // Loaded here, so the library isn't needed until the first extraction.
    const { generateText } = await import('ai');
    const { text: keywords } = await generateText({
      model,
      system: EXTRACTION_SYSTEM_PROMPT,
      messages: [{ role: 'user', content: EXTRACTION_USER_PROMPT + text }],
      maxOutputTokens: MAX_KEYWORD_TOKENS,
      ...getOrvoRequestOptions({ purpose: 'extract_from_slides' }),
    });
    // Handed on as the model wrote it: nothing here splits the line or checks the number of
    // keywords.
    return keywords;
  } catch (thrown) {
    // Callers get an `Error` whatever was thrown. Those that the user is expected to resolve are
    // kept out of the log but thrown all the same.
    const error = thrown instanceof Error ? thrown : new Error('Unknown AI error');
    if (!isExpectedAiUserActionError(error)) {
      console.error('[Transcription IPC] Context extraction failed:', error);
    }
    throw error;
  }
}

/** The keywords are from before there were accounts, so the user is told into which one they would go. */
async function confirmRestoring(
  { program, desktop }: Needs,
  parent: DesktopWindow | null,
  noteId: string,
): Promise<boolean> {
  const account = getAccountOperationContext();
  const note = await DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId);
  const texts = getLegacyKeywordRecoveryCopy(program);
  // An account id of null stands for the device itself, which has no email to show.
  const label = account?.accountId === null ? texts.device : currentAccount()?.getEmail();
  // Without a window, an account, a note or a label the question can't be put properly, and that
  // counts as a no.
  if (!parent || !account || !note || !label) return false;
  const answer = await desktop.dialogs.messageBox({
    kind: 'question',
    title: texts.title,
    message: texts.title,
    detail: `${texts.detail}\n\n${texts.account}: ${label}\n${texts.note}: ${noteTitleOrFallback(note.title)}`,
    buttons: [texts.cancel, texts.import],
    defaultButton: 0,
    cancelButton: 0,
    parent,
  });
  // The answer is an index into `buttons`: 0 is cancel, which is also the default, and only 1
  // restores.
  return answer === 1;
}
