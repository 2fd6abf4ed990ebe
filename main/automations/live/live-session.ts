import { randomUUID } from 'node:crypto';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { getSpeakerNames } from '#main/notes/transcripts/transcript-store.ts';
import { allSteps, stepSends } from '#shared/automations/program.ts';
import type { Automation, AutomationRun, StepResult } from '#shared/automations/runs.ts';
import { LIVE_END_RETRIES, LIVE_SEND_MS, MAX_LIVE_AI_CALLS, MAX_LIVE_LINES } from '../constants.ts';
import { dayOf, programBase, readNote } from '../notes/note-material.ts';
import { noteAccess } from '../notes/note-tools.ts';
import { userLanguage } from '../notes/user-language.ts';
import { carriedFrom, type Report, wholeResult } from '../program/carried-results.ts';
import { orHalted } from '../program/halting.ts';
import { runProgram } from '../program/run-program.ts';
import { ProgramStepError, type ProgramWorkers, RunHalted } from '../program/workers.ts';
import { writeStep } from '../runs/ai-step.ts';
import { trackRunFinished, withResult } from '../runs/run-report.ts';
import { isPassingFailure } from '../services/failures.ts';
import { callProgramTool } from '../services/program-services.ts';
import { findAutomation } from '../store/automations.ts';
import { programMemory } from '../store/handled.ts';
import { saveRun } from '../store/runs.ts';
import { type LiveLine, liveText } from './live-text.ts';

/** Lines that are sent together, with what an earlier attempt has done for them, by step. */
interface Batch {
  readonly lines: readonly LiveLine[];
  readonly done: ReadonlyMap<string, StepResult>;
}

/** One automation during one recording: it works on what was just said, again and again, in a single run. */
export class LiveSession {
  readonly #automation: Automation;
  readonly #note: { readonly id: string; readonly title: string };
  readonly #inAccount: <T>(work: () => Promise<T>) => Promise<T>;
  readonly #life = new AbortController();
  readonly #onceSteps: ReadonlySet<string>;
  /**
   * What steps that run only once have got back, in a loop for each item. Whole: what was read in Slack is stored nowhere.
   */
  readonly #once: StepResult[] = [];
  #waiting: LiveLine[] = [];
  /** Some of it was sent or handled already. Newer lines follow it. */
  #begun: Batch | undefined;
  #timer: NodeJS.Timeout | undefined;
  #run: AutomationRun | undefined;
  /** Of the lines that are being worked on, or were last. */
  #latest: readonly StepResult[] = [];
  #aiCalls = 0;
  #endRetries = 0;
  #hasEnded = false;
  #sending: Promise<unknown> = Promise.resolve();

  /** Belongs to the running account from now on. */
  constructor(automation: Automation, note: { id: string; title: string }) {
    this.#automation = automation;
    this.#note = note;
    const background = getAccountOperationContext()?.runBackground;
    this.#inAccount = background ? (work) => background(work) : (work) => work();
    const once = allSteps(automation.program.steps).filter((step) => step.kind === 'tool' && step.once);
    this.#onceSteps = new Set(once.map(({ id }) => id));
  }

  get accountId(): string | null {
    return this.#automation.accountId;
  }

  get isClosed(): boolean {
    return this.#life.signal.aborted;
  }

  get #isWaiting(): boolean {
    return this.#begun !== undefined || this.#waiting.length > 0;
  }

  /** The first lines go out at once, later ones gather. */
  queue(lines: readonly LiveLine[]): void {
    if (this.isClosed) return;
    this.#waiting = [...this.#waiting, ...lines].slice(-MAX_LIVE_LINES);
    this.#schedule(this.#run ? LIVE_SEND_MS : 0);
  }

  /** The recording is over. Settles after the last attempt; a service that is away for a moment gets some more. */
  async end(): Promise<void> {
    this.#hasEnded = true;
    await this.#send();
    if (!this.#isWaiting) this.close('success');
  }

  /** What waits is dropped. */
  close(status: 'success' | 'failed' | 'interrupted'): void {
    if (this.isClosed) return;
    clearTimeout(this.#timer);
    this.#waiting = [];
    this.#begun = undefined;
    this.#life.abort(new RunHalted('The automation has ended'));
    if (!this.#run) return;
    this.#run = saveRun({ ...this.#run, status, finishedAt: new Date().toISOString() });
    trackRunFinished(this.#run, 'recording.live');
  }

  /** Works on some lines of a note that isn't being recorded. */
  async tryOn(lines: readonly LiveLine[]): Promise<AutomationRun> {
    this.#start('test');
    try {
      await this.#runProgram({ lines, done: new Map() }, () => {});
    } catch (error) {
      if (!this.isClosed) this.#report(failureOf(error));
    }
    this.close(this.#start('test').results.every(({ ok }) => ok) ? 'success' : 'failed');
    return this.#start('test');
  }

  #schedule(delayMs: number): void {
    this.#timer ??= setTimeout(() => void this.#send(), delayMs);
  }

  #send(): Promise<unknown> {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#sending = this.#sending
      .then(() => this.#inAccount(() => this.#sendWaiting()))
      .catch((error) => {
        console.error('[Automations] A live automation ends:', error);
        this.close('interrupted');
      });
    return this.#sending;
  }

  async #sendWaiting(): Promise<void> {
    while (!this.isClosed && this.#isWaiting) {
      // The user has turned it off, or deleted it.
      if (!findAutomation(this.#automation.id)?.enabled) return this.close('success');
      const begun = this.#begun;
      const batch = begun ?? { lines: this.#waiting.splice(0), done: new Map() };
      this.#begun = undefined;
      this.#start('auto');
      const done = new Map(batch.done);
      let leftTraces = begun !== undefined;
      try {
        await this.#runProgram(batch, (report) => {
          const { step, result } = report;
          done.set(step.id, wholeResult(report));
          // What was handled would be passed over when it comes up again among newer lines.
          leftTraces ||= step.kind === 'check' ? result.output !== undefined : hasSent(report);
        });
      } catch (error) {
        if (!this.isClosed) this.#fail(error, { lines: batch.lines, done }, leftTraces);
        return;
      }
      if (this.isClosed) return;
      saveRun(this.#start('auto'));
      if (!begun) break;
    }
    if (this.#hasEnded && !this.#isWaiting) this.close('success');
  }

  #fail(error: unknown, batch: Batch, leftTraces: boolean): void {
    const mayRetry = () => !this.#hasEnded || ++this.#endRetries <= LIVE_END_RETRIES;
    // A line that is lost is worse here than one that comes twice.
    if (isPassingFailure(error) && mayRetry()) {
      if (leftTraces) this.#begun = batch;
      else this.#waiting = [...batch.lines, ...this.#waiting].slice(-MAX_LIVE_LINES);
      this.#schedule(LIVE_SEND_MS);
      return;
    }
    // What earlier lines have led to would hide how far these got.
    this.#run = { ...this.#start('auto'), results: withResult(this.#latest, failureOf(error)) };
    this.close('failed');
  }

  async #runProgram({ lines, done }: Batch, onReport: (report: Report) => void): Promise<void> {
    this.#latest = [];
    const { program, id } = this.#automation;
    const { signal } = this.#life;
    const { id: noteId, title } = this.#note;
    const note = await readNote(noteId);
    const base = note ? await programBase({ ...note, title }) : { note: this.#note, now: dayOf(new Date()) };
    const names = (await getSpeakerNames(noteId)) ?? undefined;
    await runProgram(program, { ...base, live: liveText(lines, names, userLanguage()) }, this.#workers(), {
      signal,
      memory: programMemory(id),
      carried: carriedFrom([...this.#once, ...done.values()]),
      onResult: (report) => {
        const { step, result, whole } = report;
        // Without a reply nothing was called: the source was empty.
        const isNew = this.#onceSteps.has(step.id) && whole !== undefined && !result.reused;
        if (isNew) this.#once.push(wholeResult(report));
        this.#latest = withResult(this.#latest, result);
        this.#report(result);
        onReport(report);
      },
    });
  }

  #workers(): ProgramWorkers {
    const { signal } = this.#life;
    const { id: noteId } = this.#note;
    return {
      callTool: (step, args) =>
        orHalted(signal, () => callProgramTool(step, args, { noteId, notes: noteAccess })),
      write: (request) => {
        this.#spendAi();
        return writeStep(request, noteId, signal);
      },
    };
  }

  #spendAi(): void {
    if (++this.#aiCalls <= MAX_LIVE_AI_CALLS) return;
    const limit: StepResult = { actionId: 'program', ok: true, empty: true, skipped: 'ai_limit' };
    this.#run = { ...this.#start('auto'), results: [limit] };
    this.close('success');
    throw new RunHalted('ai_limit');
  }

  #report(result: StepResult): void {
    const run = this.#start('auto');
    this.#run = { ...run, results: withResult(run.results, result) };
  }

  /** The one run of the session, which begins with the first batch. */
  #start(source: 'auto' | 'test'): AutomationRun {
    if (this.#run) return this.#run;
    const { id, name, accountId, program } = this.#automation;
    this.#run = {
      id: randomUUID(),
      automationId: id,
      automationName: name,
      accountId,
      noteId: this.#note.id,
      noteTitle: this.#note.title,
      source,
      live: true,
      status: 'running',
      startedAt: new Date().toISOString(),
      results: [],
      program,
    };
    saveRun(this.#run);
    return this.#run;
  }
}

const hasSent = ({ step, result }: Report): boolean => stepSends(step) && !result.reused && !result.empty;

const failureOf = (error: unknown): StepResult => ({
  actionId: error instanceof ProgramStepError ? error.stepId : 'program',
  ok: false,
  error: (error as Error).message,
});
