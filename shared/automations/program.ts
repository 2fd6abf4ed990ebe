/** What an automation does, as a list of steps: for the core, which runs it, and the windows, which show and edit it. */

/** When automations run, with the texts that name it. */
export const AUTOMATION_TRIGGERS = {
  'recording.live': {
    labelKey: 'automationTriggerRecordingLive',
    detailKey: 'automationTriggerLiveDetail',
  },
  'recording.ended': {
    labelKey: 'automationTriggerRecordingEnded',
    detailKey: 'automationTriggerEndedDetail',
  },
  'summary.saved': {
    labelKey: 'automationTriggerSummarySaved',
    detailKey: 'automationTriggerSummaryDetail',
  },
} as const;

export type AutomationTrigger = keyof typeof AUTOMATION_TRIGGERS;

export const isAutomationTrigger = (value: unknown): value is AutomationTrigger =>
  typeof value === 'string' && Object.hasOwn(AUTOMATION_TRIGGERS, value);

/** The notes that an automation covers: those outside every team space, or those in the team spaces of a workspace. */
export type AutomationScope = { kind: 'personal' } | { kind: 'workspace'; workspaceId: string };

export type JsonValue =
  string | number | boolean | null | readonly JsonValue[] | { readonly [key: string]: JsonValue };

export interface AutomationProgram {
  readonly steps: readonly AutomationStep[];
}

interface Step {
  /** By which later steps refer to it. */
  readonly id: string;
  readonly label: string;
}

/** How a step's block reads in the user's language. */
interface StepTexts {
  readonly gives?: string | undefined;
  readonly sentence?: string | undefined;
}

export interface ToolStep extends Step, StepTexts {
  readonly kind: 'tool';
  readonly service: string;
  readonly tool: string;
  readonly args: { readonly [name: string]: JsonValue };
  readonly argLabels?: Readonly<Record<string, string>> | undefined;
  readonly argNames?: Readonly<Record<string, string>> | undefined;
  /** Only on a recording's first batch of lines. */
  readonly once?: boolean | undefined;
  /** Set from what the tool says of itself. */
  readonly reads?: boolean | undefined;
}

export interface AiStep extends Step, StepTexts {
  readonly kind: 'ai';
  readonly instruction: string;
  readonly input?: string | undefined;
  readonly output?: 'text' | 'list' | undefined;
  readonly fields?: Readonly<Record<string, string>> | undefined;
}

export interface RepeatStep extends Step {
  readonly kind: 'repeat';
  readonly over: string;
  readonly steps: readonly AutomationStep[];
}

export interface FilterStep extends Step {
  readonly kind: 'filter';
  readonly when: ProgramCondition | ConditionGroup;
}

export interface CheckStep extends Step {
  readonly kind: 'check';
  readonly key: string;
  readonly then: readonly AutomationStep[];
}

export type AutomationStep = ToolStep | AiStep | RepeatStep | FilterStep | CheckStep;

const STEP_KINDS: Record<AutomationStep['kind'], true> = {
  tool: true,
  ai: true,
  repeat: true,
  filter: true,
  check: true,
};

/** Of a later version: it refers to nothing, makes nothing and isn't shown, and a run ends at it. */
export const unknownKind = ({ kind }: { readonly kind: string }): boolean => !Object.hasOwn(STEP_KINDS, kind);

export const CONDITION_TESTS = [
  'empty',
  'not_empty',
  'contains',
  'not_contains',
  'equals',
  'starts_with',
  'ends_with',
  'greater_than',
  'less_than',
  'before',
  'after',
  'ai',
] as const;

export interface ProgramCondition {
  readonly value: string;
  readonly test: (typeof CONDITION_TESTS)[number];
  readonly text?: string | undefined;
}

export interface ConditionGroup {
  readonly join: 'all' | 'any';
  readonly conditions: readonly ProgramCondition[];
}

/** A tool that steps may call. */
export interface ProgramToolInfo {
  readonly service: string;
  readonly name: string;
  readonly description?: string | undefined;
  /** A JSON Schema of its arguments. */
  readonly inputSchema?: unknown;
  readonly readOnly?: boolean | undefined;
}

/** A step's result as later steps see it. */
export interface StepOutput {
  readonly text: string;
  /** What the text says, when it is a record or a list in JSON. */
  readonly json?: JsonValue;
}

export function stepOutput(text: string): StepOutput {
  // Only records and lists have something to reach into; a bare number stays the text that it was.
  if (!/^\s*[[{]/.test(text)) return { text };
  try {
    return { text, json: JSON.parse(text) };
  } catch {
    return { text };
  }
}

/** In their order, one with steps inside before those. */
export function allSteps(steps: readonly AutomationStep[]): AutomationStep[] {
  return steps.flatMap((step) => [step, ...allSteps(innerSteps(step))]);
}

export function innerSteps(step: AutomationStep): readonly AutomationStep[] {
  if (step.kind === 'repeat') return step.steps;
  return step.kind === 'check' ? step.then : [];
}

export const conditionsOf = (when: FilterStep['when']): readonly ProgramCondition[] =>
  'conditions' in when ? when.conditions : [when];

export const stepReads = (step: AutomationStep): boolean => step.kind === 'tool' && step.reads === true;

/** It may change something elsewhere. */
export const stepSends = (step: AutomationStep): step is ToolStep =>
  step.kind === 'tool' && step.reads !== true;
