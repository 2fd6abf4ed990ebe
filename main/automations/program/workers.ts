import type { JsonValue, ToolStep } from '#shared/automations/program.ts';
import type { StepResult } from '#shared/automations/runs.ts';

export interface WriteRequest {
  readonly instruction: string;
  /** The material to write from. */
  readonly input: string;
  /** One item a line. */
  readonly isList?: boolean | undefined;
  /** The text is then a record in JSON with just these keys. */
  readonly fields?: readonly string[] | undefined;
}

/** What a program has done for it. */
export interface ProgramWorkers {
  callTool(step: ToolStep, args: Record<string, JsonValue>): Promise<string>;
  write(request: WriteRequest): Promise<string>;
}

/** What came of a key that a check step has handled. */
export interface HandledRecord {
  readonly urls: readonly string[];
  /** While its branch hasn't ended: what a later run carries on from. */
  readonly unfinished?: readonly StepResult[] | undefined;
}

export interface ProgramMemory {
  get(stepId: string, key: string): HandledRecord | undefined;
  save(stepId: string, key: string, handled: HandledRecord): void;
}

/** Ends a run without any step being at fault: the account is being left, or a limit is reached. */
export class RunHalted extends Error {}

/** A step failed; the message tells why. */
export class ProgramStepError extends Error {
  readonly stepId: string;

  constructor(stepId: string, cause: unknown) {
    super(cause instanceof Error ? cause.message : String(cause), { cause });
    this.stepId = stepId;
  }
}
