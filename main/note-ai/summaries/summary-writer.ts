/*
 * Runs one summary from the request to the model to the stored component, telling windows of its
 * progress by events. run() first looks for a finished text of the same request in SummaryRecovery
 * and asks the model only if there is none. Either way the text collects in one field, is
 * converted to rich text and is saved in a transaction that also removes the recovery entry.
 * Failures end as an outcome with saved false and are told to the windows once. An instance serves
 * a single run, as its text and its error flag are never reset.
 */
import { safeBroadcast } from '#bridge/server/events.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readMarkdown } from '#main/foundation/rich-text-markdown.ts';
import { isExpectedAiUserActionError, OrvoAIError } from '#main/models/failures/ai-error.ts';
import { orvoProvider } from '#main/models/provider.ts';
import { type AiPurpose, getOrvoRequestOptions } from '#main/models/request-options.ts';
import {
  type ExpectedComponent,
  NoteComponentsRepository,
} from '#main/notes/components/note-components-repository.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import { CodedError, hasCode } from '#shared/coded-error.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import type { SummaryStreamEvents } from '#shared/notes/summary.ts';
import { parsePlainObject } from '#shared/plain-object.ts';
import { serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { markNewPictures } from '#shared/rich-text/unreviewed-pictures.ts';
import type { ModelPrompt } from './summary-prompt.ts';
import { SummaryRecovery } from './summary-recovery.ts';
import { streamTextToCallbacks } from './text-stream.ts';

export type EmitSummaryEvent = <Kind extends keyof SummaryStreamEvents>(
  kind: Kind,
  payload: SummaryStreamEvents[Kind],
) => void;

/** Every window may follow a summary, whoever asked for it. */
export const emitSummaryEvent: EmitSummaryEvent = (kind, payload) =>
  safeBroadcast(`noteComponents:${kind}`, payload as never);

export type SummaryRunOutcome = { saved: true; outputCharacters: number } | { saved: false; error: Error };

/** What the model is asked, and how. */
export interface SummaryJob {
  prompt: ModelPrompt;
  modelId: string;
  detailed: boolean;
  maxMode: boolean;
  purpose: AiPurpose;
}

interface SummaryTask extends SummaryJob {
  store: DataStore;
  note: { accountId: string | null; noteId: string };
  /** As it was when the summary was asked for. */
  component: NoteComponentRow;
  /** It was made for this summary. */
  isNew: boolean;
  automatic: boolean;
  emit: EmitSummaryEvent;
  signal: AbortSignal;
  onSaved: () => void;
}

/**
 * A reply that reaches this limit finishes with the reason "length", which streamTextToCallbacks
 * treats as incomplete, so a cut summary is not saved.
 */
const MAX_OUTPUT_TOKENS = 65_536;

/** Small models hand all of it over as a listing of code. */
const WRAPPED = /^\s*```(?:markdown|md)\s*\n([\s\S]*)\n```\s*$/i;

/** The user stopped it, or does something that makes it pointless. */
export const SUMMARY_ABORTED = 'SUMMARY_ABORTED';

/** The summary that a finished text was for has changed or is gone, so the text is of no more use. */
const FINAL_FAILURES = ['SUMMARY_CONTENT_CONFLICT', 'SUMMARY_COMPONENT_MISSING'] as const;

/** Lets the model write one summary, and saves it unless somebody has changed the stored one meanwhile. */
export class SummaryWriter {
  readonly #task: SummaryTask;
  readonly #recovery: SummaryRecovery;
  #text = '';
  #hasToldError = false;

  constructor(task: SummaryTask) {
    this.#task = task;
    // The recovery key covers the component's content and revision as they were at the request.
    // After an edit the same question gives another key, so a text written for the older state is
    // not picked up.
    const { component, note, prompt, modelId, detailed, maxMode } = task;
    this.#recovery = new SummaryRecovery(task.store, {
      noteId: note.noteId,
      componentId: component.id,
      content: component.content_text,
      revision: component.updated_hlc,
      prompt,
      modelId,
      detailed,
      maxMode,
    });
  }

  async run(): Promise<SummaryRunOutcome> {
    const { note, emit, automatic, onSaved } = this.#task;
    try {
      this.#tellStatus('loading');
      await this.#recovery.initialize();
      const finished = await this.#recovery.read();
      // A recovered text goes through #add as one chunk, so windows see it and #save finds it just
      // as if the model had written it.
      if (finished === null) await this.#generate();
      else this.#add(finished);
      const saved = await this.#save();
      onSaved();
      emit('summaryDone', {
        ...note,
        componentId: saved.id,
        componentType: saved.component_type,
        ...(automatic && { automatic }),
      });
      return { saved: true, outputCharacters: this.#text.length };
    } catch (thrown) {
      const error = thrown instanceof Error ? thrown : new Error('Unknown AI error');
      // These are not logged as failures, but windows still hear of them through tellError.
      const isUsersDoing = isExpectedAiUserActionError(error) || hasCode(error, SUMMARY_ABORTED);
      if (!isUsersDoing) console.error('[streamSummary] The summary failed:', error);
      this.tellError(error);
      return { saved: false, error };
    }
  }

  /** Once: the first reason is the true one. */
  tellError(error: Error, componentType?: string): void {
    // #generate may already have told the error with a component type before it throws; the same
    // error then arrives again in the catch of run() and is dropped here.
    if (this.#hasToldError) return;
    this.#hasToldError = true;
    const { note, automatic, emit } = this.#task;
    emit('summaryError', {
      ...note,
      error: hasOnlyACode(error) ? error.code : error.message,
      ...(componentType && { componentType }),
      ...(automatic && { automatic }),
    });
  }

  async #generate(): Promise<void> {
    const { prompt, modelId, maxMode, purpose, note, automatic, signal } = this.#task;
    const model = orvoProvider.languageModel(modelId);
    const { streamText } = await import('ai');
    const { fullStream } = streamText({
      model,
      system: prompt.system,
      messages: [{ role: 'user', content: prompt.user }],
      maxOutputTokens: MAX_OUTPUT_TOKENS,
      abortSignal: signal,
      // Replaces the library's default handler, which logs to the console. Errors still arrive as
      // parts of fullStream and are handled below.
      onError: () => {},
      ...getOrvoRequestOptions({
        noteId: note.noteId,
        purpose,
        maxMode,
        v2Group: 'general',
        v2OnlyMaxMode: true,
        quotaHandling: automatic ? 'silent' : undefined,
      }),
    });
    try {
      await streamTextToCallbacks(fullStream, {
        onStatus: (status) => this.#tellStatus(status),
        onChunk: (text) => this.#add(text),
        onDone: () => {},
        onError: (_message, error) => {
          // After an abort the error is held back, so that SUMMARY_ABORTED is the first reason
          // told.
          if (!signal.aborted) this.tellError(error, 'summary');
        },
      });
    } finally {
      // Throwing in finally replaces whatever the stream threw, so an abort ends as
      // SUMMARY_ABORTED and not as the stream's AbortError. It also stops a text that was complete
      // just as the signal came.
      this.#assertNotAborted();
    }
    // Stored before conversion and saving: if either fails, the same request can start from this
    // text and needn't ask the model again.
    await this.#recovery.save(this.#text);
  }

  #assertNotAborted(): void {
    if (this.#task.signal.aborted) throw new CodedError(SUMMARY_ABORTED);
  }

  async #save(): Promise<NoteComponentRow> {
    // Needed here as well, because a recovered text never passes the check in #generate.
    this.#assertNotAborted();
    if (!this.#text.trim()) throw new CodedError('SUMMARY_EMPTY_RESULT');
    const { store } = this.#task;
    // Done before the transaction opens, so that parsing the Markdown doesn't hold it up.
    const contentText = await this.#convert();
    try {
      return await store.writeTransaction(async (transaction) => {
        const saved = await this.#update(new NoteComponentsRepository(transaction), contentText);
        await this.#recovery.remove(transaction);
        return saved;
      });
    } catch (error) {
      // Only these two failures make the finished text useless. After another, such as
      // SUMMARY_SAVE_FAILED, it stays for the next try.
      if (hasCode(error, ...FINAL_FAILURES)) await this.#recovery.remove();
      throw error;
    }
  }

  async #update(components: NoteComponentsRepository, contentText: string): Promise<NoteComponentRow> {
    const { component, isNew } = this.#task;
    const current = await components.getNoteComponentById(component.id);
    if (!current) throw new CodedError('SUMMARY_COMPONENT_MISSING');
    // Starts from the metadata as stored now, so its other keys survive and only
    // summaryCompletedAt is replaced.
    const metadata = {
      ...parsePlainObject(current.metadata),
      summaryCompletedAt: new Date().toISOString(),
    };
    // The cloud's first receipt for a new row changes its revision and nothing else.
    const expected: ExpectedComponent = isNew
      ? { contentText: component.content_text, metadata: component.metadata }
      : {
          contentText: component.content_text,
          metadata: current.metadata,
          updatedHlc: component.updated_hlc,
        };
    const updates = { content_text: contentText, metadata: JSON.stringify(metadata) };
    // The expected content is that from the time of the request, so an edit made while the model
    // wrote is not overwritten. For an existing component the revision must match too.
    const saved = await components.updateNoteComponent(component.id, updates, expected);
    if (!saved) throw new CodedError('SUMMARY_SAVE_FAILED');
    return saved;
  }

  async #convert(): Promise<string> {
    const { note, modelId } = this.#task;
    const { countEquationNodes, countMathDelimiters } = await import('#shared/rich-text/markdown-math.ts');
    // A reply of "```markdown", "# A" and "```" on three lines becomes "# A". The group is greedy
    // and runs to the last fence, so code blocks inside survive; a text without such a wrapper
    // stays as it is.
    const markdown = WRAPPED.exec(this.#text)?.[1] ?? this.#text;
    const value = await readMarkdown(markdown);
    const formulas = countMathDelimiters(markdown);
    // Reports only a total loss: three delimiters and one equation node pass silently. The summary
    // is saved in either case.
    if (formulas > 0 && countEquationNodes(value) === 0) {
      console.warn(
        `[summary] ${formulas} math delimiters emitted but no equation node persisted (note ${note.noteId})`,
      );
      trackEvent('summary_math_lost', { note_id: note.noteId, delimiter_count: formulas, model: modelId });
    }
    // Also where a part of the summary is copied to.
    return serializeStoredRichText(markNewPictures(value, []));
  }

  #tellStatus(status: 'loading' | 'streaming'): void {
    const { note, emit } = this.#task;
    emit('summaryStatus', { ...note, status, componentType: 'summary' });
  }

  /**
   * Each event carries the new piece and the whole text so far: after "Ab" and then "c", content
   * is "c" and fullContent "Abc". A window that begins to follow midway thus misses nothing.
   */
  #add(content: string): void {
    this.#text += content;
    const { note, component, emit } = this.#task;
    emit('summaryChunk', {
      ...note,
      content,
      fullContent: this.#text,
      componentId: component.id,
      componentType: 'summary',
    });
  }
}

/** Windows have words of their own for these; what the service said is for programs, or nothing but a status. */
function hasOnlyACode(error: Error): error is OrvoAIError {
  if (!(error instanceof OrvoAIError)) return false;
  const { code, rawCode, statusCode } = error;
  // A SERVER_ERROR with a status but no rawCode is told by its code; with a rawCode, its message
  // is told instead.
  const isSilent = code === 'SERVER_ERROR' && rawCode === undefined && statusCode !== undefined;
  return isSilent || ['LOGIN_REQUIRED', 'RATE_LIMITED', 'MODEL_SERVER_AWAY'].includes(code);
}
