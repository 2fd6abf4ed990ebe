import {
  type AutomationProgram,
  type AutomationScope,
  type AutomationStep,
  type AutomationTrigger,
  allSteps,
  stepReads,
  stepSends,
} from './program.ts';
import { isMcpService, type McpService } from './services.ts';

/** Automations as they are stored, and what became of their runs. */

export interface Automation {
  readonly id: string;
  /** Null for the signed-out device. */
  readonly accountId: string | null;
  readonly name: string;
  readonly enabled: boolean;
  readonly trigger: AutomationTrigger;
  readonly scope: AutomationScope;
  readonly program: AutomationProgram;
  /** Orvo turned it off, since it kept failing. */
  readonly offForFailing?: boolean | undefined;
  readonly createdAt: string;
  readonly updatedAt: string;
}

/** What is saved, or tried. */
export interface AutomationDraft {
  readonly id?: string | undefined;
  readonly name: string;
  readonly enabled?: boolean | undefined;
  readonly trigger: AutomationTrigger;
  /** The user's own notes when left out. */
  readonly scope?: AutomationScope | undefined;
  readonly program: AutomationProgram;
  /** Tries that become runs of the saved automation. */
  readonly testRunIds?: readonly string[] | undefined;
  /** Stays the same for all tries of a draft, so that they share what was handled. */
  readonly tryId?: string | undefined;
}

export interface LoopProgress {
  /** More than were taken when the list was very long. */
  readonly total: number;
  readonly done: number;
  readonly urls: readonly string[];
  /** What tells the finished items apart. */
  readonly finished?: readonly string[] | undefined;
  /** The one that has begun. */
  readonly current?: string | undefined;
}

export interface StepResult {
  readonly actionId: string;
  readonly ok: boolean;
  readonly error?: string | undefined;
  readonly output?: string | undefined;
  /** The output is only the beginning. */
  readonly isCut?: boolean | undefined;
  /** What the step has made, where it says so. */
  readonly url?: string | undefined;
  /** There was nothing to do or write. */
  readonly empty?: boolean | undefined;
  /** The step, or "note", "now", "live", "item", that had nothing. */
  readonly nothingFrom?: string | undefined;
  /** Taken over from an earlier run. */
  readonly reused?: boolean | undefined;
  readonly loop?: LoopProgress | undefined;
  /** What was made when the same thing was handled earlier. */
  readonly handledBefore?: readonly string[] | undefined;
  /** Inside loops: what tells the item apart, for each loop around the step. */
  readonly item?: readonly string[] | undefined;
  /** Tells whether the step still does what it did then. */
  readonly version?: string | undefined;
  /** Orvo stopped by itself: its texts were used up for this recording. */
  readonly skipped?: 'ai_limit' | undefined;
}

export type RunSource = 'auto' | 'test' | 'retry';

export interface AutomationRun {
  readonly id: string;
  readonly automationId: string;
  readonly automationName: string;
  readonly accountId: string | null;
  readonly noteId: string;
  readonly noteTitle: string;
  readonly source: RunSource;
  /** It ran while the note was being recorded. */
  readonly live?: boolean | undefined;
  readonly status: 'running' | 'success' | 'failed' | 'interrupted';
  readonly startedAt: string;
  readonly finishedAt?: string | undefined;
  /** In the order of their latest reports. */
  readonly results: readonly StepResult[];
  /** Steps that may have changed something elsewhere without Orvo's hearing of it. */
  readonly unsure?: readonly string[] | undefined;
  readonly program: AutomationProgram;
  /** A failure that belongs to no step. */
  readonly error?: string | undefined;
  readonly sentNothing?: boolean | undefined;
}

/** The addresses that steps have made, each once. */
export function madeUrls(steps: readonly AutomationStep[], results: readonly StepResult[]): string[] {
  const byStep = new Map(results.map((result) => [result.actionId, result]));
  const urlsOf = (step: AutomationStep): readonly string[] => {
    const result = byStep.get(step.id);
    switch (step.kind) {
      case 'tool':
        return result?.ok && result.url && !stepReads(step) ? [result.url] : [];
      case 'repeat':
        return result?.loop?.urls ?? [];
      case 'check':
        return result?.handledBefore ?? step.then.flatMap(urlsOf);
      default:
        return [];
    }
  };
  return [...new Set(steps.flatMap(urlsOf))];
}

/** Whether a step that may change something elsewhere got through. */
export function programSent(
  { results }: Pick<AutomationRun, 'results'>,
  program: AutomationProgram,
): boolean {
  const sending = new Set(
    allSteps(program.steps)
      .filter(stepSends)
      .map(({ id }) => id),
  );
  return results.some(({ actionId, ok, empty }) => ok && !empty && sending.has(actionId));
}

/** The service that a step reaches, else its kind. */
export const placeOf = (step: AutomationStep): string => (step.kind === 'tool' ? step.service : step.kind);

export const destinationsOf = ({ steps }: AutomationProgram): string =>
  [...new Set(allSteps(steps).filter(stepSends).map(placeOf))].join(',');

/** Of runs with the latest first: the one that can be tried again. */
export const latestRunOf = (
  runs: readonly AutomationRun[],
  automationId: string,
  noteId: string,
): AutomationRun | undefined =>
  runs.find((run) => run.automationId === automationId && run.noteId === noteId);

export type ConnectionProblem = 'not_connected' | 'sign_in';

/** A failure that goes away once the user connects a service. */
export function connectionNeeded(
  message: string,
): { service: McpService; reason: ConnectionProblem } | undefined {
  const [, service = '', reason] = /^(.+?)_(not_connected|sign_in)$/.exec(message) ?? [];
  return isMcpService(service) ? { service, reason: reason as ConnectionProblem } : undefined;
}

export const needsConnection = ({ error, results }: Pick<AutomationRun, 'error' | 'results'>): boolean =>
  [error, ...results.map((result) => result.error)].some((message) => message && connectionNeeded(message));
