/*
 * Lays out a list of steps with a gap before each one and another after the last, where steps are
 * dropped or inserted. Gaps are numbered by their place in the program's list, and a drop and an
 * insert name their target by the same pair of list key and index. Steps that hold others render
 * this list again for their inner steps, so it nests as deep as the program does.
 */
import { useDroppable } from '@dnd-kit/core';
import { Fragment } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import type { AutomationStep } from '#shared/automations/program.ts';
import { useFlow } from '../flow.ts';
import { InsertMenu } from '../palette/palette-menu.tsx';
import { ROOT_LIST, type StepPosition } from '../step-lists.ts';
import { StepNode } from './step-node.tsx';

/** Between two steps: where others are added, and dragged ones dropped. */
function Gap({ listKey, index, bare = false }: { listKey: string; index: number; bare?: boolean }) {
  const { t } = useTranslation('common');
  const { editable, dragging, connected, insert } = useFlow();
  const position: StepPosition = { key: listKey, index };
  // The id only has to tell the gaps apart; the position itself travels as data, so nobody has to
  // parse the id.
  const { setNodeRef, isOver } = useDroppable({
    id: `${listKey} ${index}`,
    data: position,
    disabled: !editable,
  });
  // A bare gap has no height and no insert menu but still takes drops. During a drag the menu goes
  // from the other gaps too, leaving only the line that marks the target.
  return (
    <div
      ref={setNodeRef}
      aria-hidden={!editable || undefined}
      {...(dragging && { role: 'group', 'aria-label': t('automationFlowDropHere') })}
      className={cn('group/gap relative flex items-center justify-center', bare ? 'h-0' : 'h-3')}
    >
      {dragging && isOver && (
        <span className="pointer-events-none absolute inset-x-0 top-1/2 z-10 h-0.5 -translate-y-1/2 rounded-full bg-primary" />
      )}
      {editable && !dragging && !bare && (
        <div className="absolute z-10 opacity-0 transition-opacity focus-within:opacity-100 group-hover/gap:opacity-100 has-[[data-state=open]]:opacity-100">
          <InsertMenu connected={connected} onPick={(key) => insert(position, key)} />
        </div>
      )}
    </div>
  );
}

/** One list of steps with its gaps. `offset`: how many steps stand before it in the program's list. */
export function FlowList({
  steps,
  listKey,
  offset = 0,
}: {
  steps: readonly AutomationStep[];
  listKey: string;
  offset?: number;
}) {
  const { t } = useTranslation('common');
  const { editable, connected, insert } = useFlow();
  const isRoot = listKey === ROOT_LIST;
  // With an offset of 2 and three steps, the gaps before them are 2, 3 and 4, and the end is 5.
  const end = offset + steps.length;
  // These lists close with an insert button that doesn't wait for hovering, so their last gap is
  // bare and there aren't two menus for one position.
  const endsWithButton = isRoot || steps.length === 0;
  return (
    <div className="flex min-w-0 flex-col">
      {steps.length === 0 && (
        <p className="py-1.5 text-center text-muted-foreground text-xs">
          {editable ? t('automationFlowEmptyList') : '—'}
        </p>
      )}
      {steps.map((step, index) => (
        <Fragment key={step.id}>
          <Gap listKey={listKey} index={offset + index} bare={isRoot && index === 0} />
          <StepNode step={step} />
        </Fragment>
      ))}
      <Gap listKey={listKey} index={end} bare={endsWithButton} />
      {endsWithButton && editable && (
        <div className={cn(steps.length > 0 && 'pt-3')}>
          <InsertMenu end connected={connected} onPick={(key) => insert({ key: listKey, index: end }, key)} />
        </div>
      )}
    </div>
  );
}
