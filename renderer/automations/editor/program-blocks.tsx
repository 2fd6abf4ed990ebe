/*
 * Edits an automation as a column of blocks: the trigger on top, then steps that can be added,
 * deleted, shifted or dragged. An edit of the steps builds a whole new program with the step-list
 * helpers and passes one gate, which either shows why it can't be or proposes it to the host. The
 * blocks get their lookups and these edits through a context. Keyboard focus moves on only after
 * the host has handed the changed program back.
 */
import {
  DndContext,
  DragOverlay,
  MeasuringStrategy,
  PointerSensor,
  useSensor,
  useSensors,
} from '@dnd-kit/core';
import { useQuery } from '@tanstack/react-query';
import { useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { lastInputWasPointer } from '#renderer/kit/last-input.ts';
import { SILENT_DRAG } from '#renderer/kit/silent-drag.ts';
import {
  type AutomationProgram,
  type AutomationStep,
  type AutomationTrigger,
  allSteps,
  type JsonValue,
} from '#shared/automations/program.ts';
import { referencesIn, rootOf } from '#shared/automations/references.ts';
import type { AutomationRun } from '#shared/automations/runs.ts';
import { connectedServicesRead } from '../reads/automation-reads.ts';
import { FilterConditions } from './blocks/filter-conditions.tsx';
import { FlowList } from './blocks/flow-list.tsx';
import { GRIP_OF } from './blocks/use-step-drag.tsx';
import { resultsBefore, valueChoices } from './chips/choices.ts';
import { whenSentence } from './chips/conditions.ts';
import { TriggerChip } from './chips/trigger-chip.tsx';
import { dropCollision } from './drop-collision.ts';
import { type Flow, FlowContext, type StepState } from './flow.ts';
import { flowProblem } from './flow-checks.ts';
import { type PaletteKey, paletteStep } from './palette/palette-steps.ts';
import { StepIcon } from './palette/step-icon.tsx';
import { resultNames, valueLabel } from './sentence/value-names.ts';
import {
  insertStep,
  moveStep,
  nextStepId,
  ROOT_LIST,
  removeStep,
  replaceStep,
  type StepPosition,
  shiftedPrograms,
} from './step-lists.ts';

export interface ProgramBlocksProps {
  trigger: AutomationTrigger;
  program: AutomationProgram;
  /** Takes every changed program that holds together. Without it the steps are only read. */
  onChange?: (program: AutomationProgram) => void;
  /**
   * Without it the trigger chip gets no onChange either, even when the steps can be edited.
   */
  onTriggerChange?: (trigger: AutomationTrigger) => void;
  /** Shown on the steps: how each went. */
  run?: AutomationRun | undefined;
}

/** A press that moves less than this is a click. */
const ACTIVATION_DISTANCE_PX = 4;

/**
 * One reference to live data anywhere in the program is enough. The cast only lets the walker
 * treat the program as plain JSON.
 */
const usesLive = (program: AutomationProgram) =>
  referencesIn(program as unknown as JsonValue).some((reference) => rootOf(reference) === 'live');

/** When an automation runs and what it does, step by step. The program stays with the host: this only proposes others. */
export function ProgramBlocks({ trigger, program, onChange, onTriggerChange, run }: ProgramBlocksProps) {
  const t = useTextLookup('common');
  // A program that is only read needs no connected services, so their query stays off as well.
  const editable = onChange !== undefined;
  // One message at a time: a refused change sets it, and the next one that passes clears it.
  const [alert, setAlert] = useState<string>();
  const [dragged, setDragged] = useState<AutomationStep>();
  const [hovered, setHovered] = useState<string>();
  const { data: connected = [] } = useQuery({
    ...connectedServicesRead(useAccountId()),
    enabled: editable,
  });
  const sensors = useSensors(
    useSensor(PointerSensor, { activationConstraint: { distance: ACTIVATION_DISTANCE_PX } }),
  );
  const keyboard = useKeyboardPlace(program);

  const { steps } = program;
  const everyStep = allSteps(steps);
  const names = resultNames(steps, t);
  const [first] = steps;
  // Only a filter in first place narrows the trigger and is drawn inside its chip. The list below
  // then starts from the second step, and its offset of 1 accounts for the one left out. A filter
  // further down stays an ordinary step.
  const narrowing = first?.kind === 'filter' ? first : undefined;
  const inRepeat = new Set(
    everyStep.flatMap((step) => (step.kind === 'repeat' ? allSteps(step.steps).map(({ id }) => id) : [])),
  );

  /** Nothing for a move that can't be. */
  const apply = (changed: AutomationProgram | undefined): boolean => {
    // Every edit of the steps goes through here. The result tells the caller whether it may move
    // the focus.
    if (!onChange) return false;
    const problem = changed ? flowProblem(program, changed, t) : t('automationFlowCannotMoveInside');
    // A change without a problem sets undefined, which also takes away the message of an earlier
    // attempt.
    setAlert(problem);
    if (problem !== undefined || !changed) return false;
    // Getting the same object back counts as success, but the host isn't told, as there is nothing
    // new to keep.
    if (changed !== program) onChange(changed);
    return true;
  };

  const insert = (position: StepPosition, key: PaletteKey) => {
    // The id is settled before the step is made, so the focus can look for it once the step is
    // drawn.
    const id = nextStepId(program);
    // The step just above, passed on only in the top list. At index 0 there is none, and inside a
    // repeat none is given.
    const previous = position.key === ROOT_LIST ? steps[position.index - 1] : undefined;
    const step = paletteStep(key, id, t, previous);
    const isFilter = step.kind === 'filter';
    // A filter is named by the sentence of its conditions instead of the label that it came with.
    const named = isFilter ? { ...step, label: whenSentence(step.when, valueLabel(names, t), t) } : step;
    // A new condition opens by itself.
    if (apply(insertStep(program, position, named)) && !isFilter) keyboard.goTo(id);
  };

  const remove = (id: string) => {
    // The index is taken before the removal, so afterwards it points at the step that followed.
    // Deleting s2 from s1, s2, s3 gives index 1, where s3 now stands. Deleting s3 gives index 2,
    // which is gone, so the last step, s2, gets the focus.
    const index = everyStep.findIndex((step) => step.id === id);
    const changed = removeStep(program, id);
    const left = allSteps(changed.steps);
    if (apply(changed)) keyboard.goTo((left[index] ?? left.at(-1))?.id);
  };

  const shift = (id: string, direction: -1 | 1) => {
    const places = shiftedPrograms(program, id, direction).filter(
      // The filter that a program starts with stays on top of it.
      (changed) => !narrowing || changed.steps[0]?.id === narrowing.id,
    );
    // The first place without a problem wins. When each has one, the first is still tried, so that
    // apply can show the reason instead of the key press doing nothing.
    const changed = places.find((place) => flowProblem(program, place, t) === undefined) ?? places[0];
    if (changed && apply(changed)) keyboard.goTo(id);
  };

  const pickTrigger = (picked: AutomationTrigger) => {
    // References to live go only with the recording.live trigger. Picking another one while a step
    // uses them is refused, and the host hears nothing of it.
    const isRefused = picked !== 'recording.live' && usesLive(program);
    setAlert(isRefused ? t('automationFlowLiveOnly') : undefined);
    if (!isRefused) onTriggerChange?.(picked);
  };

  const results = (id: string) => resultsBefore(steps, id, names) ?? [];
  const flow: Flow = {
    editable,
    steps: new Map(everyStep.map((step) => [step.id, step])),
    names,
    resultsBefore: results,
    valuesFor: (id) => valueChoices(t, results(id), { trigger, inRepeat: inRepeat.has(id) }),
    inRepeat,
    connected,
    update: (step) => void apply(replaceStep(program, step)),
    remove,
    insert,
    shift,
    dragging: dragged !== undefined,
    hovered,
    setHovered,
    run: run && stepsOfRun(run),
  };

  return (
    <FlowContext value={flow}>
      <DndContext
        sensors={sensors}
        collisionDetection={dropCollision}
        measuring={{ droppable: { strategy: MeasuringStrategy.WhileDragging } }}
        accessibility={SILENT_DRAG}
        onDragStart={({ active }) => setDragged(flow.steps.get(String(active.id)))}
        onDragCancel={() => setDragged(undefined)}
        onDragEnd={({ active, over }) => {
          // Cleared before anything else, so the overlay goes away even when the drop is refused.
          setDragged(undefined);
          // The drop target carries its list and index as data. A drop outside every target has no
          // such data and changes nothing.
          const gap = over?.data.current as StepPosition | undefined;
          // A move that can't be made arrives as undefined, and apply turns that into a message.
          if (gap) apply(moveStep(program, String(active.id), gap));
        }}
      >
        <div ref={keyboard.blocks} className="flex min-w-0 flex-col">
          <TriggerChip
            trigger={trigger}
            onChange={onTriggerChange && pickTrigger}
            narrowing={narrowing && <FilterConditions key={narrowing.id} step={narrowing} />}
            {...(editable && {
              // Index 0 of the top list is what makes the new filter count as the narrowing.
              onNarrow: () => insert({ key: ROOT_LIST, index: 0 }, 'filter'),
              onWiden: narrowing && (() => void apply(removeStep(program, narrowing.id))),
            })}
          />
          <div className="h-3" />
          <FlowList
            steps={narrowing ? steps.slice(1) : steps}
            listKey={ROOT_LIST}
            offset={narrowing ? 1 : 0}
          />
          {alert && (
            // Seen from wherever in a long program a change was tried.
            <p
              role="alert"
              className="sticky bottom-2 z-20 mt-3 rounded-md border border-destructive/40 bg-card px-3 py-2 text-destructive text-xs"
            >
              {alert}
            </p>
          )}
        </div>
        {createPortal(
          // A dialog is centred by moving it, which would misplace what follows the pointer inside it.
          <DragOverlay dropAnimation={null} className="pointer-events-none">
            {dragged && (
              <div className="flex w-max max-w-80 items-center gap-2 rounded-lg bg-popover px-3 py-1.5 text-popover-foreground text-sm shadow-overlay">
                <StepIcon step={dragged} />
                <span className="truncate">{dragged.label}</span>
              </div>
            )}
          </DragOverlay>,
          document.body,
        )}
      </DndContext>
    </FlowContext>
  );
}

function stepsOfRun({ results, status }: AutomationRun): Flow['run'] {
  // Should several results name the same step, the last one in the list is kept.
  const byStep = new Map(results.map((result) => [result.actionId, result]));
  const state = (id: string): StepState => {
    const result = byStep.get(id);
    // While the run goes on, every step without a result counts as running, also those that are
    // still to come. After it has ended, the same gap means that the step was not run.
    if (!result) return status === 'running' ? 'running' : 'notRun';
    if (!result.ok) return 'failed';
    // A result can be ok and still count as skipped, when it is empty or marked so.
    return result.empty || result.skipped ? 'skipped' : 'ok';
  };
  return { state, result: (id) => byStep.get(id) };
}

/** Who works with keys goes on from the step that was moved or added, or from the one after a deleted one. */
function useKeyboardPlace(program: AutomationProgram) {
  const blocks = useRef<HTMLDivElement>(null);
  // A ref and not state, as noting the next step must not draw anything by itself. The effect
  // reads it when the program changes.
  const next = useRef<string>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the step has its grip once the changed program is drawn
  useEffect(() => {
    // Used up at once, so a later change of the program from elsewhere doesn't pull the focus back
    // to this step.
    const id = next.current;
    next.current = undefined;
    if (id === undefined) return;
    // The menu that the step was picked from still holds the focus.
    requestAnimationFrame(() =>
      blocks.current?.querySelector<HTMLElement>(`[${GRIP_OF}="${CSS.escape(id)}"]`)?.focus(),
    );
  }, [program]);
  return {
    blocks,
    goTo(id: string | undefined) {
      // After a pointer press nothing is noted and the focus stays where it is. The call has to
      // come in the same handler as the change, before the effect for the new program runs.
      if (!lastInputWasPointer()) next.current = id;
    },
  };
}
