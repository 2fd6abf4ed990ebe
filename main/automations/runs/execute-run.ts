import { randomUUID } from 'node:crypto';
import { allSteps, stepSends, type ToolStep } from '#shared/automations/program.ts';
import {
  type Automation,
  type AutomationRun,
  programSent,
  type RunSource,
  type StepResult,
} from '#shared/automations/runs.ts';
import { MAX_OUTPUT_CHARS } from '../constants.ts';
import { awaitTitle, programBase, readNote } from '../notes/note-material.ts';
import { NOTE_GONE, noteAccess } from '../notes/note-tools.ts';
import { carriedFrom, mustKeepWhole, type Report } from '../program/carried-results.ts';
import { orHalted } from '../program/halting.ts';
import { runProgram } from '../program/run-program.ts';
import { ofSameSteps, stepVersions } from '../program/step-versions.ts';
import { ProgramStepError, type ProgramWorkers, RunHalted } from '../program/workers.ts';
import { isPassingFailure, wasNotSent } from '../services/failures.ts';
import { callProgramTool } from '../services/program-services.ts';
import { programMemory } from '../store/handled.ts';
import { type CarriedRun, keepText, saveRun } from '../store/runs.ts';
import { writeStep } from './ai-step.ts';
import { withRetry } from './retry.ts';
import { trackRunFinished, withResult } from './run-report.ts';

export interface RunRequest {
  readonly automation: Automation;
  readonly noteId: string;
  readonly source: RunSource;
  /** What an earlier run has done already, with whole texts. */
  readonly carried?: CarriedRun | undefined;
  /** Whether the user waits for it: such a run is stored, whatever comes of it. */
  readonly isWanted: () => boolean;
  /** Ends it, as interrupted. */
  readonly signal: AbortSignal;
}

/** Runs an automation on one note, and writes down what becomes of it. Never fails. */
export async function executeRun(request: RunRequest): Promise<AutomationRun> {
  const { automation, noteId, isWanted, signal } = request;
  const { program, trigger } = automation;
  await awaitTitle(noteId, signal);
  const note = await readNote(noteId);
  const versions = stepVersions(program);
  const carried = ofSameSteps(request.carried?.results ?? [], versions);
  let run = startedRun(request, carried, note?.title ?? '');
  const setUnsure = (ids: readonly string[]) => {
    run = { ...run, unsure: ids.length > 0 ? ids : undefined };
  };
  const isSure = (stepId: string) => setUnsure((run.unsure ?? []).filter((id) => id !== stepId));
  setUnsure(request.carried?.unsure?.filter((id) => versions.has(id)) ?? []);
  const filters = new Set(allSteps(program.steps).flatMap(({ id, kind }) => (kind === 'filter' ? [id] : [])));
  // A run by itself that ends at its first filter isn't worth a line in the history.
  const isShown = () =>
    isWanted() || run.unsure !== undefined || run.results.some(({ actionId }) => !filters.has(actionId));

  const finish = (
    status: Exclude<AutomationRun['status'], 'running'>,
    error?: string | undefined,
  ): AutomationRun => {
    const isStored = status !== 'success' || isShown();
    const sentNothing = status === 'success' && !programSent(run, program);
    run = {
      ...run,
      status,
      finishedAt: new Date().toISOString(),
      ...(error !== undefined && { error }),
      ...(sentNothing && { sentNothing }),
    };
    if (isStored) {
      run = saveRun(run);
      trackRunFinished(run, trigger);
    }
    return run;
  };

  for (const result of carried) keepWhole(run.id, result);
  if (isShown()) run = saveRun(run);
  if (!note) return finish('failed', NOTE_GONE);
  const onResult = ({ step, result, whole }: Report) => {
    if (result.isCut && whole !== undefined && mustKeepWhole(step)) keepText(run.id, step.id, whole);
    run = { ...run, results: withResult(run.results, result) };
    isSure(step.id);
    if (isShown()) run = saveRun(run);
  };
  // Stored before anything leaves: whoever is killed before the answer comes must not send it again without a word.
  let wasUnsure = false;
  const onSend = ({ id }: ToolStep) => {
    const unsure = run.unsure ?? [];
    wasUnsure = unsure.includes(id);
    if (!wasUnsure) setUnsure([...unsure, id]);
    run = saveRun(run);
  };
  try {
    const base = await orHalted(signal, () => programBase(note));
    await runProgram(program, base, createWorkers(noteId, onSend, signal), {
      carried: carriedFrom(carried),
      memory: programMemory(automation.id),
      onResult,
      signal,
    });
    return finish('success');
  } catch (error) {
    if (signal.aborted || error instanceof RunHalted) return finish('interrupted');
    const { message } = error as Error;
    if (!(error instanceof ProgramStepError)) return finish('failed', message);
    const { stepId } = error;
    // It was refused, or never got there. An earlier attempt may have all the same.
    if (!wasUnsure && (wasNotSent(error) || !isPassingFailure(error))) isSure(stepId);
    const failure = { actionId: stepId, ok: false, error: message };
    run = { ...run, results: withResult(run.results, failure) };
    return finish('failed');
  }
}

/** It holds from the start what it takes over: should it end early as well, the next one needs that again. */
function startedRun(
  { automation, noteId, source }: RunRequest,
  carried: readonly StepResult[],
  noteTitle: string,
): AutomationRun {
  return {
    id: randomUUID(),
    automationId: automation.id,
    automationName: automation.name,
    accountId: automation.accountId,
    noteId,
    noteTitle,
    source,
    status: 'running',
    startedAt: new Date().toISOString(),
    results: carried.map((result) => {
      const { output = '' } = result;
      const isCut = output.length > MAX_OUTPUT_CHARS;
      return { ...result, reused: true, ...(isCut && { output: output.slice(0, MAX_OUTPUT_CHARS), isCut }) };
    }),
    program: automation.program,
  };
}

function keepWhole(runId: string, { actionId, output = '' }: StepResult): void {
  if (output.length > MAX_OUTPUT_CHARS) keepText(runId, actionId, output);
}

const createWorkers = (
  noteId: string,
  onSend: (step: ToolStep) => void,
  signal: AbortSignal,
): ProgramWorkers => ({
  callTool(step, args) {
    if (stepSends(step)) onSend(step);
    const call = () => callProgramTool(step, args, { noteId, notes: noteAccess });
    return orHalted(signal, () => withRetry(step, call, signal));
  },
  write: (request) => writeStep(request, noteId, signal),
});
