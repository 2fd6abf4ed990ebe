/*
 * Lays out the summary options side by side and holds two of them itself, the instruction toggle
 * and the model selector. Which options appear follows from the shared controls: team space,
 * sources and custom mode each change the row. The model selector is also used in the custom
 * prompt dialog and in the options menu, which gives it another trigger.
 */
import { TextCursorInput } from 'lucide-react';
import type { ComponentProps } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { ModelSelector } from '#renderer/models/model-selector.tsx';
import { OutputLanguageSelector } from './output-language-selector.tsx';
import { useSummaryControls } from './summary-controls-context.tsx';
import { SummaryModeSelector } from './summary-mode-selector.tsx';
import { SummarySourceSelector } from './summary-source-selector.tsx';
import { TeamTemplatePicker } from './team-template-picker.tsx';

/** All that can be chosen for a summary, in one row. */
export function SummaryControlsRow() {
  const { availableSources, isCustomMode, team } = useSummaryControls();
  // A team space swaps the mode selector for the template picker. The sources go when there are
  // none, and the instruction toggle goes in custom mode, where the user writes the whole prompt.
  return (
    // Lines between the options, but none where the row ends or wraps.
    <div className="flex min-w-0 flex-wrap items-center justify-center gap-x-2 gap-y-1 [column-rule-inset:6px] [column-rule:1px_solid_var(--border)]">
      {team.spaceId === null ? <SummaryModeSelector /> : <TeamTemplatePicker />}
      {availableSources.length > 0 && <SummarySourceSelector />}
      {!isCustomMode && <InstructionToggle />}
      <OutputLanguageSelector />
      <SummaryModelSelector />
    </div>
  );
}

function InstructionToggle() {
  const { t } = useTranslation('transcript');
  const { isInstructionVisible, setIsInstructionVisible, additionalInstruction } = useSummaryControls();
  // Stays coloured while hidden text remains, to show that an instruction is still there: with the
  // field closed and "shorter" typed, isOn is true, while aria-pressed, which tells of the field
  // alone, is false.
  const isOn = isInstructionVisible || additionalInstruction !== '';
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button
          variant="ghost"
          size="icon-sm"
          className={cn('size-7 rounded-full', isOn && 'text-primary hover:text-primary')}
          aria-label={t('addInstruction')}
          aria-pressed={isInstructionVisible}
          onClick={() => setIsInstructionVisible(!isInstructionVisible)}
        >
          <TextCursorInput aria-hidden />
        </Button>
      </TooltipTrigger>
      <TooltipContent>{t('addInstruction')}</TooltipContent>
    </Tooltip>
  );
}

/**
 * Takes just the props that change its look; choice, default and open state come from the
 * controls. The open state has to be shared because a request without a model opens this menu from
 * the provider.
 */
export function SummaryModelSelector(
  look: Pick<ComponentProps<typeof ModelSelector>, 'renderTrigger' | 'contentProps'>,
) {
  const { selectedModelId, defaultModelId, setModelId, isSummarizing, ...controls } = useSummaryControls();
  // look is spread last, so a given contentProps replaces the one above as a whole and isn't
  // merged with it. The options menu passes side left and align start; the row passes nothing and
  // keeps align end.
  return (
    <ModelSelector
      variant="ghost"
      className="min-w-0 max-w-52 shrink"
      disabled={isSummarizing}
      selectedModelId={selectedModelId}
      defaultModelId={defaultModelId}
      onModelChange={setModelId}
      open={controls.isModelMenuOpen}
      onOpenChange={controls.setIsModelMenuOpen}
      showDetailedSummary
      preserveMenuPositionOnToggle
      contentProps={{ align: 'end' }}
      {...look}
    />
  );
}
