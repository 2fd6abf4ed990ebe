/*
 * Draws the card that says when a program runs, with the conditions that narrow it in a second
 * row. It holds no state: the parent passes the trigger and the ready-made conditions, and the
 * callbacks it gives decide which controls appear. A click only calls back, and the card changes
 * when new props arrive.
 */
import { Plus, X, Zap } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import {
  AUTOMATION_TRIGGERS,
  type AutomationTrigger,
  isAutomationTrigger,
} from '#shared/automations/program.ts';
import { ValueSelect } from './value-select.tsx';

/** When a program runs, on top of its steps. */
export function TriggerChip({
  trigger,
  onChange,
  narrowing,
  onNarrow,
  onWiden,
}: {
  /**
   * Used as a key into `AUTOMATION_TRIGGERS`, whose entries also fill the menu in their own order.
   */
  trigger: AutomationTrigger;
  /**
   * Without it the trigger is plain text instead of a menu. The menu hands back any string, so
   * `isAutomationTrigger` has to accept it before this is called.
   */
  onChange?: ((trigger: AutomationTrigger) => void) | undefined;
  /** The conditions of the filter that the program starts with. */
  narrowing?: ReactNode;
  /**
   * Its button shows only while there is no `narrowing`, so it never stands beside the one for
   * `onWiden`.
   */
  onNarrow?: (() => void) | undefined;
  /**
   * Its button sits in the row of conditions and so needs `narrowing` too. Without the callback
   * the conditions are shown but can't be removed as a whole.
   */
  onWiden?: (() => void) | undefined;
}) {
  const t = useTextLookup('common');
  // Serves both as the menu's fallback label and as the text shown when the trigger can't be
  // changed.
  const label = t(AUTOMATION_TRIGGERS[trigger].labelKey);
  return (
    <div className="flex flex-col gap-2 rounded-lg border bg-card px-3 py-2 text-sm">
      <div className="flex min-h-7 flex-wrap items-center gap-2">
        <Zap aria-hidden className="size-4 shrink-0 text-primary" />
        <span>{t('automationBlockWhen')}</span>
        {onChange ? (
          <ValueSelect
            value={trigger}
            label={label}
            ariaLabel={t('automationBlockWhen')}
            choices={Object.entries(AUTOMATION_TRIGGERS).map(([value, { labelKey }]) => ({
              value,
              label: t(labelKey),
            }))}
            onChange={(value) => isAutomationTrigger(value) && onChange(value)}
          />
        ) : (
          <span className="font-medium">{label}</span>
        )}
        {!narrowing && onNarrow && (
          <Button
            variant="ghost"
            className="ml-auto h-7 gap-1 px-2 text-muted-foreground text-xs"
            onClick={onNarrow}
          >
            <Plus aria-hidden className="size-3.5" />
            {t('automationFlowOnlyWhen')}
          </Button>
        )}
      </div>
      {narrowing && (
        <div className="flex items-start gap-2 border-t pt-2">
          <span className="shrink-0 leading-7">{t('automationFlowOnlyWhen')}</span>
          <div className="flex min-h-7 min-w-0 flex-1 flex-wrap items-center gap-1.5">{narrowing}</div>
          {onWiden && (
            <IconButton
              label={t('automationFlowRemoveOnlyWhen')}
              className="size-7 text-muted-foreground"
              onClick={onWiden}
            >
              <X aria-hidden />
            </IconButton>
          )}
        </div>
      )}
    </div>
  );
}
