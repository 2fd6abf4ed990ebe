/*
 * Carries one ingestion job from its queue of notes to an end: it takes a batch, sends it to the
 * agent in one or more turns, records the outcome and takes the next. The job object holds all
 * progress and is written to disk after the steps that matter, so a later run can go on from it.
 * What the agent knows of the pages lives only in memory and is tied to the thread, so both are
 * dropped and begun together. A stop comes through the abort signal and surfaces as an error from
 * `work`.
 */
import { setImmediate as letOthersWork } from 'node:timers/promises';
import { assertCodexReady } from '#main/models/codex/status.ts';
import { deleteCodexThreads } from '#main/models/codex/thread-removal.ts';
import { getActionableFailureReason } from '#shared/texts/wiki-texts.ts';
import { codexEventToWikiActivity, type WikiActivity } from '../agent/activity.ts';
import { createWikiWriteTool, isDiskFailure, KnownPages } from '../agent/page-writer.ts';
import { hashPacketMarkdown, splitPacket } from '../agent/source-packet.ts';
import { buildCodexTurnText } from '../agent/turn-texts.ts';
import { runWikiTurn } from '../agent/wiki-turn.ts';
import { CODEX_TURN_TIMEOUT_MS, NOTE_PART_MAX_CHARS } from '../constants.ts';
import { markWikiModelUnavailable } from '../model-choice.ts';
import { ensureWikiRoot } from '../pages/wiki-files.ts';
import { buildNextBatch, formatBatchTitle, unprocessedNotes, type WikiBatch } from './batches.ts';
import {
  readIngestedNotes,
  type WikiIngestionJob,
  writeIngestedNotes,
  writeJob,
  writeJobIfPossible,
} from './job-store.ts';
import { NoteSources } from './note-sources.ts';

export interface BuildEvents {
  progress(): void;
  activity(activity: WikiActivity): void;
  /** The pages have changed. */
  changed(): void;
}

/**
 * Tested against the error's message, as a refusal is told apart from other failures by its
 * wording alone.
 */
const MODEL_REFUSAL = /model is not supported|model_not_found|does not exist or you do not have access/i;
const NOTHING_WRITTEN = 'Codex produced no wiki article changes';

/** Works through the notes of one job, in the notes of the running account. */
export class BuildRun {
  readonly job: WikiIngestionJob;
  readonly #events: BuildEvents;
  readonly #signal: AbortSignal;
  /** What the agent's thread has seen. Only this process knows it: after a restart the agent begins a new thread. */
  #known: KnownPages | undefined;

  constructor(job: WikiIngestionJob, events: BuildEvents, signal: AbortSignal) {
    this.job = job;
    this.#events = events;
    this.#signal = signal;
  }

  /** Until no note is left, or the model was refused. Fails when the build can't go on, or was stopped. */
  async work(): Promise<void> {
    const { job } = this;
    await assertCodexReady();
    await ensureWikiRoot();
    this.#signal.throwIfAborted();
    job.state = 'running';
    this.#store();
    // Very many notes make each of these steps long.
    await letOthersWork();
    await this.#skipUnchanged();
    // Ends once the state is no longer 'running': an empty batch makes it 'completed' here, a
    // refused model makes it 'paused' in #process.
    while (job.state === 'running') {
      await letOthersWork();
      // Read anew each round, since #process adds the notes it has just finished.
      const ingested = readIngestedNotes(job.accountId);
      const batch = await buildNextBatch(job, await NoteSources.open(), ingested, this.#signal);
      if (batch.notes.length === 0) {
        await this.forgetThread();
        await letOthersWork();
        job.state = 'completed';
      } else await this.#process(batch);
      this.#signal.throwIfAborted();
    }
    Object.assign(job, { activeNoteId: null, activeNoteTitle: null });
    this.#store();
  }

  /** With all that Codex has written down of it. */
  async forgetThread(): Promise<void> {
    const { threadId } = this.job;
    // Taken off the job before the wait, so a failed deletion doesn't leave the job in memory
    // pointing at the thread. Nothing is stored here; that is left to the next write of the job.
    this.job.threadId = null;
    this.#known = undefined;
    if (threadId) await deleteCodexThreads([threadId]);
  }

  #store(): void {
    writeJob(this.job);
    this.#events.progress();
  }

  async #skipUnchanged(): Promise<void> {
    const sources = await NoteSources.open();
    const unchanged = await sources.findUnchanged(readIngestedNotes(this.job.accountId));
    this.#signal.throwIfAborted();
    // Only notes without an outcome are added, so none that is already completed, skipped or
    // failed is listed again.
    this.job.skippedNoteIds.push(...unprocessedNotes(this.job).filter((id) => unchanged.has(id)));
  }

  async #process(batch: WikiBatch): Promise<void> {
    const { job } = this;
    const { notes } = batch;
    const hash = hashPacketMarkdown(batch.markdown);
    const noteIds = notes.map(({ id }) => id);
    // With the same hash, `sentParts` and `hasWritten` are kept, and the batch goes on where it
    // stopped. Any change in the texts gives another hash and starts it from the first part.
    if (job.batch?.hash !== hash) job.batch = { noteIds, hash, sentParts: 0, hasWritten: false };
    Object.assign(job, { activeNoteId: notes[0]?.id, activeNoteTitle: formatBatchTitle(notes) });
    // At most two attempts. `startedAt` is set anew for each, so the time of a failed first
    // attempt isn't counted.
    for (let isRetry = false; ; isRetry = true) {
      const startedAt = Date.now();
      this.#store();
      this.#events.activity({ kind: 'status', status: 'running', title: `Processing ${notes.length} notes` });
      try {
        await this.#write(batch, job.batch);
      } catch (error) {
        // Comes before all else, so that a stop neither uses up the retry nor marks notes as
        // failed.
        this.#signal.throwIfAborted();
        const message = error instanceof Error ? error.message : String(error);
        const details = `(model=${job.modelId}, notes=${notes.length}): ${message.slice(0, 500)}`;
        if (MODEL_REFUSAL.test(message)) {
          console.warn(`[WikiIngestion] model refused; pausing ${details}`);
          markWikiModelUnavailable(job.modelId);
          // `job.batch` stays as it is, so the parts already sent still count when the job goes
          // on.
          job.state = 'paused';
          return;
        }
        // No other note would fare better: the build ends, and goes on once that is put right.
        if (isDiskFailure(error) || getActionableFailureReason(message)) throw error;
        // The retry keeps `job.batch`: if the second of three parts failed, `sentParts` is 1 and
        // the first isn't sent again.
        if (!isRetry) continue;
        // Nor would they if it was switched off or removed meanwhile.
        await assertCodexReady();
        console.warn(`[WikiIngestion] batch failed ${details}`);
        // Once listed here the notes count as processed, so the loop in `work` moves on to others.
        for (const { id: noteId, title } of notes) job.failedNotes.push({ noteId, title, error: message });
        this.#countTime(startedAt, notes.length);
        job.batch = null;
        this.#store();
        return;
      }
      job.completedNoteIds.push(...noteIds);
      this.#countTime(startedAt, notes.length);
      // Read after the turns rather than before, so entries stored in the meantime are kept.
      const ingested = readIngestedNotes(job.accountId);
      for (const { id, hashes } of notes) ingested[id] = hashes;
      // Written before the job is. Should the process end in between, the next run finds the same
      // text hash and skips these notes instead of ingesting them again.
      writeIngestedNotes(job.accountId, ingested);
      this.#events.changed();
      job.batch = null;
      this.#store();
      return;
    }
  }

  #countTime(startedAt: number, notes: number): void {
    // The time is shared out evenly: 4 notes in 60000 ms add 15000 four times.
    const each = Math.round((Date.now() - startedAt) / notes);
    this.job.processedDurationsMs.push(...Array.from({ length: notes }, () => each));
  }

  /** A long note takes several turns; those that are over needn't be repeated. */
  async #write({ markdown }: WikiBatch, progress: NonNullable<WikiIngestionJob['batch']>): Promise<void> {
    const parts = splitPacket(markdown, NOTE_PART_MAX_CHARS);
    while (progress.sentParts < parts.length) {
      const text = parts[progress.sentParts] ?? '';
      const place = `Part ${progress.sentParts + 1} of ${parts.length} of one long note:\n\n`;
      await this.#turn(parts.length > 1 ? place + text : text, progress);
      // Counted only after the turn has succeeded, and stored at once, so a part that failed is
      // sent again.
      progress.sentParts++;
      writeJob(this.job);
    }
    if (progress.hasWritten) return;
    // All parts went through without a changed page, so a retry has to send every one of them
    // again.
    progress.sentParts = 0;
    throw new Error(NOTHING_WRITTEN);
  }

  async #turn(text: string, progress: NonNullable<WikiIngestionJob['batch']>): Promise<void> {
    const { job } = this;
    if (!this.#known) {
      // Has to come before the pages are read, as it clears `#known`. The new thread then starts
      // with hashes taken before the agent has read anything.
      await this.forgetThread();
      this.#known = await KnownPages.read();
    }
    let diskFailure: Error | undefined;
    const ended = new AbortController();
    // The timeout holds for this one turn, not for the batch. Since it isn't the build's own
    // signal, #process treats it as a failed attempt and not as a stop.
    const signal = AbortSignal.any([this.#signal, ended.signal, AbortSignal.timeout(CODEX_TURN_TIMEOUT_MS)]);
    const tool = createWikiWriteTool({
      known: this.#known,
      signal,
      // Not called for the log or for a page saved with the same text, so a turn that only adds to
      // the log doesn't count as having written.
      onChanged: () => {
        if (progress.hasWritten) return;
        progress.hasWritten = true;
        writeJobIfPossible(job);
      },
      onDiskFailure(error) {
        diskFailure = error;
        // Ends the whole turn, as the tool's error alone would go back to the agent, which could
        // keep trying.
        ended.abort();
      },
    });
    try {
      await runWikiTurn({
        model: job.modelId,
        threadId: job.threadId ?? undefined,
        inputText: buildCodexTurnText(text),
        freshThreadInputText: buildCodexTurnText(text, true),
        effort: job.effort ?? undefined,
        serviceTier: job.fastMode ? 'priority' : undefined,
        dynamicTools: [tool],
        onThread: (threadId) => {
          // The server may go on in another thread than the one asked for; the old one is then
          // deleted without waiting for it.
          if (job.threadId && job.threadId !== threadId) void deleteCodexThreads([job.threadId]);
          job.threadId = threadId;
          writeJob(job);
        },
        onEvent: (event) => {
          const activity = codexEventToWikiActivity(event);
          if (activity) this.#events.activity(activity);
        },
        abortSignal: signal,
      });
    } catch (error) {
      // The disk's own error takes the place of the abort it caused, so that #process recognises
      // it and ends the build instead of retrying.
      throw diskFailure ?? error;
    }
  }
}
