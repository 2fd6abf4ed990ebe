import { useDraggable } from '@dnd-kit/core';
import { GripVertical } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { AutomationStep } from '#shared/automations/program.ts';
import { useFlow } from '../flow.ts';

/** Told to the grips, so that one that moved with its step can be found again. */
export const GRIP_OF = 'data-grip-of';

/** A step is moved by its grip: with the pointer, or with the arrow keys one place at a time. */
export function useStepDrag({ id, label }: AutomationStep): { isDragging: boolean; grip: ReactNode } {
  const { t } = useTranslation('common');
  const { editable, shift } = useFlow();
  const { setNodeRef, listeners, isDragging } = useDraggable({ id, disabled: !editable });
  const grip = editable && (
    <button
      ref={setNodeRef}
      type="button"
      aria-label={t('automationFlowDrag', { step: label })}
      aria-keyshortcuts="ArrowUp ArrowDown"
      {...{ [GRIP_OF]: id }}
      // Ends the dragging, not the dialog around it.
      data-own-escape={isDragging || undefined}
      {...listeners}
      onKeyDown={(event) => {
        if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return;
        event.preventDefault();
        shift(id, event.key === 'ArrowUp' ? -1 : 1);
      }}
      className="-ml-1.5 flex h-7 w-4 shrink-0 cursor-grab! touch-none items-center justify-center rounded-sm text-muted-foreground opacity-0 outline-none focus-visible:opacity-100 focus-visible:ring-2 focus-visible:ring-ring active:cursor-grabbing! group-hover/head:opacity-100"
    >
      <GripVertical aria-hidden className="size-4" />
    </button>
  );
  return { isDragging, grip };
}
