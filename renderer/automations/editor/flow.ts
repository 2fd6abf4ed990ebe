import { createContext, useContext } from 'react';
import type { AutomationStep } from '#shared/automations/program.ts';
import type { StepResult } from '#shared/automations/runs.ts';
import type { McpService } from '#shared/automations/services.ts';
import type { Choice } from './chips/choices.ts';
import type { PaletteKey } from './palette/palette-steps.ts';
import type { ResultNames } from './sentence/value-names.ts';
import type { StepPosition } from './step-lists.ts';

export type StepState = 'ok' | 'failed' | 'skipped' | 'running' | 'notRun';

/** What everything that is drawn inside a program's steps knows and can do. */
export interface Flow {
  readonly editable: boolean;
  readonly steps: ReadonlyMap<string, AutomationStep>;
  readonly names: ResultNames;
  /** What the steps above have made and this one can use. */
  resultsBefore(stepId: string): readonly Choice[];
  /** These, and what the note and each run bring along. */
  valuesFor(stepId: string): readonly Choice[];
  readonly inRepeat: ReadonlySet<string>;
  readonly connected: readonly McpService[];

  update(step: AutomationStep): void;
  remove(stepId: string): void;
  insert(position: StepPosition, key: PaletteKey): void;
  /** To the next place above or below where it can stand, into and out of bands. */
  shift(stepId: string, direction: -1 | 1): void;

  readonly dragging: boolean;
  /** The step that makes the value under the pointer. */
  readonly hovered: string | undefined;
  setHovered(stepId: string | undefined): void;
  /** Only while a run is shown on the steps. */
  readonly run?:
    | { state(stepId: string): StepState; result(stepId: string): StepResult | undefined }
    | undefined;
}

export const FlowContext = createContext<Flow | undefined>(undefined);

export function useFlow(): Flow {
  const flow = useContext(FlowContext);
  if (!flow) throw new Error('Steps are only drawn inside ProgramBlocks');
  return flow;
}
