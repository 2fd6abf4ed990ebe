/*
 * Lets a model work what was just said in a meeting into the note's open document. `run` chooses a
 * model, reads the document, asks within a time limit, and then saves. Meanwhile the model changes
 * the document through `executeTool`, whichever way it is asked. One abort signal binds it all:
 * the caller or the time limit can trip it, and from then on no tool runs. A run therefore needs a
 * controller that has not been aborted.
 */
import type { AiToolResult } from '#main/documents/editor/document-tools.ts';
import { richTextEditSchema } from '#main/documents/editor/tool-schemas.ts';
import type { MeetingNotesService } from '#main/documents/meeting-notes-service.ts';
import type { MeetingNotesSession } from '#main/documents/meeting-notes-session.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { modelCatalogService } from '#main/models/catalog/model-catalog-service.ts';
import { getCustomOpenAiCompatibleApiUrl } from '#main/models/custom-endpoint.ts';
import { orvoProvider } from '#main/models/provider.ts';
import { getOrvoRequestOptions } from '#main/models/request-options.ts';
import type { TranscriptWindow } from '#main/speech/recording/recording-needs.ts';
import {
  getGroupModels,
  isCodexModelId,
  isCustomModelId,
  resolveMeetingNotesModel,
} from '#shared/models/model-catalog.ts';
import { getDefaultModelId } from '#shared/models/model-preferences.ts';
import type { ModelPrompt } from '../summaries/summary-prompt.ts';
import { createCloudTools, hasAppliedEdits } from './cloud-tools.ts';
import { CycleLog } from './cycle-log.ts';
import { buildMeetingNotesPrompt, buildUserMessage } from './prompt.ts';

/** A later answer would be about a part of the meeting that is long past. */
const AI_CYCLE_TIMEOUT_MS = 60_000;
/** One edit, and two tries to mend it. */
const MAX_AI_STEPS_PER_CYCLE = 3;

/** The user's choice where it is offered, else the best model for this work. */
export function resolveMeetingNotesModelId(preference: string, allowCodex = true): string {
  // While the user's own server is away it lists nothing. What is said in a meeting is for no other one.
  if (isCustomModelId(preference) && getCustomOpenAiCompatibleApiUrl() !== '') return preference;
  const offered = getGroupModels(modelCatalogService.getEffectiveCatalog(), 'meeting_notes');
  // With `allowCodex` false the Codex models drop out before the choice, so even a preference for
  // one of them can't be found in the list.
  const models = offered.filter(({ id }) => allowCodex || !isCodexModelId(id));
  const { cloudCatalog } = modelCatalogService.getState();
  // Where the offered models yield none, the default for meeting notes takes its place.
  return resolveMeetingNotesModel(models, preference)?.id ?? getDefaultModelId('meetingNotes', cloudCatalog);
}

/** One run of a model over a note's live document, for what was said last. */
export class AiCycle {
  readonly log = new CycleLog();
  readonly signal: AbortSignal;
  /**
   * The caller's own controller, not a copy: when time is up, `#inTime` aborts it for whoever else
   * listens to it.
   */
  readonly #controller: AbortController;
  readonly #service: MeetingNotesService;
  readonly #session: MeetingNotesSession;
  readonly #noteId: string;
  /**
   * Set by `executeTool` when an edit has overwritten something, and awaited by `run`; undefined
   * until then.
   */
  #kept: Promise<void> | undefined;

  constructor(
    service: MeetingNotesService,
    noteId: string,
    session: MeetingNotesSession,
    controller: AbortController,
  ) {
    this.#service = service;
    this.#noteId = noteId;
    this.#session = session;
    this.#controller = controller;
    this.signal = controller.signal;
  }

  async run({ context, latest }: TranscriptWindow): Promise<void> {
    const { collab } = this.#session;
    this.#service.updateStatus(this.#noteId, 'reading');
    const modelId = await this.#chooseModel();
    // The check of Codex gets no signal, so a stop during it is noticed only here, before the
    // document is read and the log begun.
    this.signal.throwIfAborted();
    // Read only after the model is chosen, as the document may change during that wait. From here
    // to the log's start nothing is awaited, so prompt and log show the same state.
    const initialRead = collab.tools.richTextRead();
    const prompt = {
      system: buildMeetingNotesPrompt(),
      user: buildUserMessage(context, latest, initialRead),
    };
    const { reviewMode } = this.#session;
    this.log.start({
      noteId: this.#noteId,
      modelId,
      reviewMode,
      document: collab.value,
      initialRead,
      prompt,
    });
    this.#service.updateStatus(this.#noteId, 'thinking');
    // Only the model's work is timed, neither the choice before it nor the saving after it. A
    // timeout throws here, so the steps below are skipped.
    await this.#inTime(() => this.#ask(modelId, prompt));
    // The mode is read again, in case it has changed since the log began. Outside review nobody is
    // asked about suggestions, so open ones are accepted before the save.
    if (!this.#session.reviewMode && collab.tools.suggestions.size > 0) {
      this.#service.acceptAllSuggestionsForNote(this.#noteId);
    }
    // `executeTool` answers at once and can't wait for this itself. If the keeping fails, the run
    // ends here, before the save.
    await this.#kept;
    await this.#service.flushSessionSave(this.#noteId);
  }

  /** For the model. What is left of a run that was stopped changes nothing any more. */
  executeTool(toolName: string, input: unknown): AiToolResult {
    this.signal.throwIfAborted();
    const { collab, reviewMode } = this.#session;
    const reviewOptions = { mode: reviewMode ? 'review' : 'disabled' } as const;
    // Tools other than the edit need no check for a transfer and leave the status as it is.
    if (toolName !== richTextEditSchema.name) {
      return collab.tools.executeTool({ toolName, input, reviewOptions });
    }
    // Stands before the `try`: if it throws, the status has not yet become `writing` and needs no
    // turning back.
    this.#service.assertNotPreparingTransfer(this.#noteId);
    this.#service.updateStatus(this.#noteId, 'writing');
    try {
      const result = collab.tools.executeTool({ toolName, input, reviewOptions });
      collab.flushEditorChanges();
      this.#service.emitSuggestionsChanged(this.#noteId);
      const { hasError, docChanged, overwritten } = result;
      if (overwritten) this.#kept = this.#service.keepOverwritten(this.#noteId, overwritten);
      console.log(`[MeetingNotes] AI edit in note ${this.#noteId}:`, { success: !hasError, docChanged });
      return result;
    } finally {
      // After a failed edit, too, the model goes on thinking and may try again.
      this.#service.updateStatus(this.#noteId, 'thinking');
    }
  }

  async #chooseModel(): Promise<string> {
    const preference = settingsStorage.get('modelPreferences', 'meetingNotes.modelId');
    const modelId = resolveMeetingNotesModelId(preference);
    if (!isCodexModelId(modelId)) return modelId;
    try {
      const { assertCodexReady } = await import('#main/models/codex/status.ts');
      await assertCodexReady();
      return modelId;
    } catch (error) {
      // Without `false` the same Codex model could be chosen again. The stored preference is left
      // alone, so a later run tries Codex anew.
      const other = resolveMeetingNotesModelId(preference, false);
      const reason = (error as Error).message;
      console.warn(`[MeetingNotes] Codex is unavailable, using ${other} for note ${this.#noteId}: ${reason}`);
      return other;
    }
  }

  async #inTime(work: () => Promise<void>): Promise<void> {
    const late = Promise.withResolvers<never>();
    const timer = setTimeout(() => {
      // Rejected before the abort, so that the race ends with the timeout and not with the abort
      // error that the work then throws.
      late.reject(new Error(`AI cycle timed out after ${AI_CYCLE_TIMEOUT_MS}ms`));
      this.#controller.abort();
    }, AI_CYCLE_TIMEOUT_MS);
    try {
      await Promise.race([work(), late.promise]);
    } finally {
      // A timer left running would abort the controller after the model has finished, and fail
      // whatever still looks at the signal.
      clearTimeout(timer);
    }
  }

  async #ask(modelId: string, prompt: ModelPrompt): Promise<void> {
    // Here "cloud" means every model that isn't a Codex one, the user's own server included:
    // `orvoProvider` finds the way to it.
    if (!isCodexModelId(modelId)) return this.#askCloud(modelId, prompt);
    const { runCodexCycle } = await import('./codex-cycle.ts');
    return runCodexCycle(modelId, prompt, this);
  }

  /**
   * The model gets at most three steps and stops sooner once an edit is applied: if the first
   * step's edit fails and the second's succeeds, there is no third.
   */
  async #askCloud(modelId: string, { system, user }: ModelPrompt): Promise<void> {
    const model = orvoProvider.languageModel(modelId);
    const { stepCountIs, streamText } = await import('ai');
    const { fullStream } = streamText({
      model,
      system,
      messages: [{ role: 'user', content: user }],
      temperature: 0,
      abortSignal: this.signal,
      tools: await createCloudTools((toolName, input) => this.executeTool(toolName, input).output),
      stopWhen: [stepCountIs(MAX_AI_STEPS_PER_CYCLE), ({ steps }) => hasAppliedEdits(steps.at(-1))],
      onStepFinish: (step) => this.log.step(step),
      // They come as parts of the stream, too.
      onError: () => {},
      ...getOrvoRequestOptions({ noteId: this.#noteId, purpose: 'meeting_notes', quotaHandling: 'notice' }),
    });
    // Gathers the text of all steps, joined without a break, for the log alone; the note changes
    // only through the tools.
    let text = '';
    for await (const part of fullStream) {
      // Thrown on, as the stream itself would just end and the run would pass for a success.
      if (part.type === 'error') throw part.error;
      if (part.type === 'text-delta') text += part.text;
    }
    // An aborted stream ends without throwing. Unchecked, its broken-off text would be logged as
    // the answer.
    this.signal.throwIfAborted();
    this.log.answer(text, this.#session.collab.value);
  }
}
