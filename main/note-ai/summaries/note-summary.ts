/*
 * Starts the writing of note summaries, keeps track of those under way and lets them be aborted.
 * startNoteSummary claims the note, gathers its source text, finds or creates the summary
 * component and hands both to a SummaryWriter in a background operation, then returns while the
 * model is still writing. The claims are the entries of activeSummaries, keyed by account and
 * note; an entry goes when the preparation fails or when the run settles. Its AbortController is
 * how abortSummaries and the deletion of the note reach the writer.
 */
import type { SummaryRequest } from '#bridge/contract/note-components.ts';
import { runForNoPage } from '#bridge/server/events.ts';
import {
  getAccountOperationContext,
  runAccountBackgroundOperation,
} from '#main/database/operation-context.ts';
import { onStoreChange } from '#main/database/store/store-changes.ts';
import { captureDataStore } from '#main/database/store/swappable-data-store.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { supportsOrvoCloudV2Catalog } from '#main/models/catalog/stored-catalog.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { readMergedKeywordPrompt } from '#main/notes/keywords/keyword-prompt.ts';
import { LectureNotesRepository } from '#main/notes/library/lecture-notes-repository.ts';
import { CodedError } from '#shared/coded-error.ts';
import { Emitter, type Stop } from '#shared/emitter.ts';
import { findDisplayComponentByType } from '#shared/notes/component-order.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import type { SummaryStartResult, SummaryStreamEvents } from '#shared/notes/summary.ts';
import { recognizeSlideImagePages, type SlideTextRecognition } from '../slide-text/slide-text-recognition.ts';
import { buildSummaryPrompt } from './summary-prompt.ts';
import { buildSourceTextFromDb } from './summary-source.ts';
import {
  type EmitSummaryEvent,
  type SummaryJob,
  type SummaryRunOutcome,
  SummaryWriter,
} from './summary-writer.ts';

/**
 * Summaries that a language model writes from what a note holds. They go on whether or not a window looks on, one for
 * each note at a time.
 */

export interface SummaryRun {
  readonly result: SummaryStartResult;
  /** Settles when the summary has ended; never fails. */
  readonly completion: Promise<SummaryRunOutcome>;
}

export interface SummaryOptions {
  readonly emit: EmitSummaryEvent;
  /** Nobody asked for it, so its failures are told otherwise than by errors. */
  readonly automatic?: boolean;
  readonly signal?: AbortSignal;
}

/** "saved", with the note's id: runs in the account of the note. */
export const summaries = new Emitter<{ saved: string }>();

interface ActiveSummary {
  readonly accountId: string | null;
  readonly stop: AbortController;
}

/** Summaries that are being prepared or written. */
const activeSummaries = new Map<string, ActiveSummary>();

/**
 * The JSON form keeps account and note apart without a separator that an id might contain: note
 * "n1" gives ["a1","n1"] in account "a1" and [null,"n1"] without one. The account comes from the
 * current operation context, so a call from another context asks about another summary.
 */
export const summaryOperationKey = (noteId: string): string =>
  JSON.stringify([getAccountOperationContext()?.accountId ?? null, noteId]);

export const isNoteSummaryRunning = (noteId: string): boolean =>
  activeSummaries.has(summaryOperationKey(noteId));

/**
 * For the quit, or for leaving one account: models write for minutes, and whoever signs in again would wait for them too.
 * Stored summaries stay as they are.
 */
export function abortSummaries(accountId?: string): void {
  // This only signals. The entry stays until the run has settled, so a new start for the same note
  // is still refused until then. Without an argument it reaches every entry, also those with a
  // null account, which no account id matches.
  for (const summary of activeSummaries.values()) {
    if (accountId === undefined || summary.accountId === accountId) summary.stop.abort();
  }
}

/** Fails with the reason when the summary can't begin. */
export async function startNoteSummary(
  request: SummaryRequest,
  { emit, automatic = false, signal }: SummaryOptions,
): Promise<SummaryRun> {
  const { noteId } = request;
  const key = summaryOperationKey(noteId);
  // No await stands between this check and the set below, so two calls for the same note can't
  // both get through.
  if (activeSummaries.has(key)) throw new CodedError('SUMMARY_ALREADY_RUNNING');
  const note = { accountId: getAccountOperationContext()?.accountId ?? null, noteId };
  const stop = new AbortController();
  activeSummaries.set(key, { accountId: note.accountId, stop });

  // Remembers whether windows have been told of this summary; the catch below emits an error event
  // only if they have.
  let hasStatus = false;
  const tellStatus = (status: SummaryStreamEvents['summaryStatus']['status']) => {
    hasStatus = true;
    emit('summaryStatus', { ...note, status, componentType: 'summary' });
  };
  try {
    // Taken once and passed to each step that needs a store, so the source, the component and the
    // final save belong together.
    const store = captureDataStore();
    const slides = request.contexts.slide
      ? await recognizeSlideImagePages(store, noteId, () => tellStatus('recognizing_slide_text'))
      : undefined;
    // Sent with or without slides, so from here on hasStatus is true and a failure in a later step
    // reaches the windows too.
    tellStatus('');
    const sourceText = await buildSourceTextFromDb(store, noteId, request.contexts);
    const components = new NoteComponentsRepository(store);
    if (!sourceText) throw await describeMissingSource(components, request, slides);

    // Comes after the check of the source, so a note with nothing to summarize doesn't get an
    // empty summary component.
    const target = await findOrCreateSummary(components, noteId);
    const job = await describeJob(request, sourceText);
    // The writer stops on either signal: the one in activeSummaries or, if given, the caller's
    // own. An abort during the preparation isn't lost, because a signal combined from an aborted
    // one is aborted from the start.
    const writer = new SummaryWriter({
      ...job,
      ...target,
      store,
      note,
      automatic,
      emit,
      signal: AbortSignal.any([stop.signal, ...(signal ? [signal] : [])]),
      onSaved: () => summaries.emit('saved', noteId),
    });
    const unwatch = onceDeleted(new LectureNotesRepository(store), note, () => stop.abort());
    // run() turns what goes wrong while writing into an outcome by itself. The catch is for a
    // rejection around it, such as one of runAccountBackgroundOperation, and keeps completion from
    // rejecting. tellError stays silent if the writer has already told a reason.
    const completion = runForNoPage(() => runAccountBackgroundOperation(() => writer.run()))
      .catch((error): SummaryRunOutcome => {
        console.error('[streamSummary] The summary could not run:', error);
        writer.tellError(error);
        return { saved: false, error };
      })
      .finally(() => {
        unwatch();
        // Uses the key from the start, as the operation context may be a different one by now.
        activeSummaries.delete(key);
      });
    return {
      result: { success: true, componentId: target.component.id, ...unreadSlides(slides) },
      completion,
    };
  } catch (error) {
    // No run has taken over the entry here, so without this the note would count as busy until the
    // program ends.
    activeSummaries.delete(key);
    // Windows that have heard of it would wait for ever. Whoever asked gets the reason first.
    if (hasStatus) {
      // The handlers of the rejected promise run as microtasks, before setImmediate. The event is
      // marked automatic even if somebody asked, since that caller has the reason from the throw.
      setImmediate(() => emit('summaryError', { ...note, error: (error as Error).message, automatic: true }));
    }
    throw error;
  }
}

/** Nobody reads its summary any more, and the next one may wait for the same model. */
const onceDeleted = (
  notes: LectureNotesRepository,
  { accountId, noteId }: { accountId: string | null; noteId: string },
  end: () => void,
): Stop =>
  onStoreChange((change) => {
    if (change.accountId !== accountId || !change.noteIds.includes(noteId)) return;
    // A change to this table doesn't say that the row is gone, so the note is looked up and only
    // its absence calls end. That may happen more than once; aborting again does nothing.
    if (!change.tables.includes('lecture_notes')) return;
    notes.getLectureNoteById(noteId).then(
      (found) => found ?? end(),
      // The account has closed meanwhile, which ends it as well.
      () => {},
    );
  });

/**
 * Picks the most specific reason and returns it for the caller to throw. An unavailable language
 * goes first; then slides that were chosen and exist but gave no text; then the general message,
 * as for a note that has only an empty memo.
 */
async function describeMissingSource(
  components: NoteComponentsRepository,
  { noteId, contexts }: SummaryRequest,
  slides: SlideTextRecognition | undefined,
): Promise<Error> {
  if (slides?.languageUnavailable) {
    return new Error(`SLIDE_TEXT_LANGUAGE_UNAVAILABLE:${slides.unavailableLanguage ?? ''}`);
  }
  const hasSlides = contexts.slide && (await components.getNoteComponentsByType(noteId, 'slides')).length > 0;
  return new Error(hasSlides ? 'SLIDE_TEXT_NOT_FOUND' : 'No content available to summarize');
}

/**
 * For a summary that began although its slides could not be read: success stays true and these
 * fields are added. Otherwise the empty object adds nothing.
 */
const unreadSlides = (slides: SlideTextRecognition | undefined): Partial<SummaryStartResult> =>
  slides?.languageUnavailable
    ? {
        slideLanguageUnavailable: true,
        ...(slides.unavailableLanguage && { slideUnavailableLanguage: slides.unavailableLanguage }),
      }
    : {};

/**
 * isNew goes on to the writer, which compares the revision only for a component that was there
 * before.
 */
async function findOrCreateSummary(
  components: NoteComponentsRepository,
  noteId: string,
): Promise<{ component: NoteComponentRow; isNew: boolean }> {
  const find = async () =>
    findDisplayComponentByType(await components.getNoteComponentsByType(noteId, 'summary'), 'summary');
  const existing = await find();
  if (existing) return { component: existing, isNew: false };
  try {
    const created = await components.createNoteComponent({
      note_id: noteId,
      component_type: 'summary',
      title: 'Summary',
      content_text: '',
    });
    if (!created) throw new CodedError('SUMMARY_COMPONENT_MISSING');
    return { component: created, isNew: true };
  } catch (error) {
    // Another summary component may have come up between the first look and the insert. It is then
    // used as an existing one; if there is still none, the first error stands.
    const appeared = await find();
    if (appeared) return { component: appeared, isNew: false };
    throw error;
  }
}

async function describeJob(request: SummaryRequest, sourceText: string): Promise<SummaryJob> {
  const { noteId, contexts, customPrompt, additionalInstruction, outputLanguage } = request;
  const isV2 = supportsOrvoCloudV2Catalog();
  // Detailed and max mode count only with the V2 catalog: without it, a request with detailed true
  // runs as a plain 'transcript_summary'. With it, slides without a transcript give
  // 'slide_summary_detailed', while any other choice, even memo alone, gives
  // 'transcript_summary_detailed'.
  const detailed = isV2 && request.detailed === true;
  const keywords = (await readMergedKeywordPrompt(noteId)) ?? undefined;
  return {
    prompt: buildSummaryPrompt(sourceText, {
      customPrompt,
      additionalInstruction,
      outputLanguage,
      keywords,
      detailed,
    }),
    modelId: settingsStorage.get('modelPreferences', 'summary.modelId'),
    detailed,
    maxMode: isV2 && settingsStorage.get('aiSettings', 'settings.maxMode') === true,
    purpose: detailed
      ? contexts.slide && !contexts.transcript
        ? 'slide_summary_detailed'
        : 'transcript_summary_detailed'
      : 'transcript_summary',
  };
}
