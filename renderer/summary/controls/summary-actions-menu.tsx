/*
 * Puts all summary options behind one icon button, as rows that show their current value and open
 * a menu or popover to the side. The rows read and change the shared summary controls, so a choice
 * made here counts for the button at the bottom, which starts the new summary and closes the
 * popover. Two things reach in from outside: the custom prompt dialog closes the popover when it
 * opens, and the model menu forces it open, because its selector lives inside.
 */
import { ChevronRight, SlidersHorizontal } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '#renderer/kit/dropdown-menu.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { summarySourcesText } from '#shared/texts/summary-texts.ts';
import { CustomPromptDialog } from './custom-prompt-dialog.tsx';
import { OutputLanguageInput } from './output-language-selector.tsx';
import { type Place, Placed } from './placed.tsx';
import { SummarizeButton } from './summary-actions.tsx';
import { useSummaryControls } from './summary-controls-context.tsx';
import { SummaryModelSelector } from './summary-controls-row.tsx';
import { SummaryModeItems } from './summary-mode-selector.tsx';
import { SummarySourceItems } from './summary-source-selector.tsx';
import { TeamTemplateItems } from './team-template-picker.tsx';

/** For a note that has a summary: makes it anew, also in another way. */
export function SummaryActionsMenu({ place }: { place?: Place }) {
  const { t } = useTranslation('transcript');
  const { isCustomPromptDialogOpen, isModelMenuOpen } = useSummaryControls();
  // The check that follows sets state while rendering. React then renders again at once, and as
  // isOpen is false by then, the condition fails and there is no loop.
  const [isOpen, setIsOpen] = useState(false);
  // The dialog takes the menu's place.
  if (isOpen && isCustomPromptDialogOpen) setIsOpen(false);
  // The popover is also open while the model menu is. Pressing the button at the bottom closes it,
  // but if no model turns out to be there, isModelMenuOpen becomes true and brings it back with
  // the model menu showing. The dialog stands outside the popover, or it would vanish along with
  // it.
  return (
    <>
      <Placed place={place}>
        <Popover open={isOpen || isModelMenuOpen} onOpenChange={setIsOpen}>
          <Tooltip>
            <TooltipTrigger asChild>
              <PopoverTrigger asChild>
                <Button variant="ghost" size="icon-sm" aria-label={t('summaryOptions')}>
                  <SlidersHorizontal aria-hidden />
                </Button>
              </PopoverTrigger>
            </TooltipTrigger>
            <TooltipContent>{t('summaryOptions')}</TooltipContent>
          </Tooltip>
          <PopoverContent align="end" className="w-72 p-1.5">
            <MenuRows onDone={() => setIsOpen(false)} />
          </PopoverContent>
        </Popover>
      </Placed>
      <CustomPromptDialog />
    </>
  );
}

/**
 * The popover's content. Each row is the trigger of its own menu, and the sources row is left out
 * when the note has no sources. The wrapper at the bottom calls onDone for the click that bubbles
 * up from the summarize button, after the button's own handler has run.
 */
function MenuRows({ onDone }: { onDone: () => void }) {
  const t = useTextLookup('transcript');
  const {
    isCustomMode,
    availableSources,
    selectedSources,
    outputLanguage,
    isSummarizing,
    team,
    ...controls
  } = useSummaryControls();
  // Custom mode wins over a template: with both set, the row says custom prompt. Without either it
  // says default.
  const mode = isCustomMode ? t('customPrompt') : (team.activeTemplate?.name ?? t('default'));
  // The text comes in two forms: where there is a selectedCount, the row shows the tooltip text,
  // since the label alone goes with a count; otherwise the label is enough.
  const sources = summarySourcesText(selectedSources, availableSources, t);
  // Without a team space the mode row offers the usual modes, and within one the team's templates.
  // The language popover uses the same visible flag as the selector in the dialog, which ignores
  // it unless the dialog is open.
  return (
    <>
      <p className="px-2 pt-1.5 pb-1 font-semibold text-[11px] text-muted-foreground uppercase tracking-wide">
        {t('summaryOptions')}
      </p>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <SummaryMenuRow title={t('summaryModeLabel')} value={mode} disabled={isSummarizing} />
        </DropdownMenuTrigger>
        <DropdownMenuContent side="left" align="start" className="max-w-64">
          {team.spaceId === null ? <SummaryModeItems reopensDialog /> : <TeamTemplateItems />}
        </DropdownMenuContent>
      </DropdownMenu>
      {availableSources.length > 0 && (
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <SummaryMenuRow
              title={t('summaryContextLabel')}
              value={sources.selectedCount === undefined ? sources.label : sources.tooltip}
              disabled={isSummarizing}
            />
          </DropdownMenuTrigger>
          <DropdownMenuContent side="left" align="start">
            <SummarySourceItems />
          </DropdownMenuContent>
        </DropdownMenu>
      )}
      <Popover open={controls.isLanguageInputVisible} onOpenChange={controls.handleLanguagePopoverOpenChange}>
        <PopoverTrigger asChild>
          <SummaryMenuRow
            title={t('outputLanguage')}
            value={outputLanguage ?? t('default')}
            disabled={isSummarizing}
          />
        </PopoverTrigger>
        <PopoverContent side="left" align="start" className="w-60 p-2">
          <OutputLanguageInput />
        </PopoverContent>
      </Popover>
      <SummaryModelSelector
        renderTrigger={(displayName) => (
          <SummaryMenuRow title={t('summaryModelLabel')} value={displayName} disabled={isSummarizing} />
        )}
        contentProps={{ side: 'left', align: 'start' }}
      />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: what the button in it does is enough */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: a key presses the button as well */}
      <div className="grid p-1.5 pt-2" onClick={onDone}>
        <SummarizeButton hasSummary />
      </div>
    </>
  );
}

/** An option with its current value, which a press opens. */
function SummaryMenuRow({
  title,
  value,
  className,
  ...props
}: Omit<ComponentProps<'button'>, 'value'> & { title: string; value: string }) {
  // The rest of the props must reach the button: the triggers around it use asChild and hand over
  // their click handlers, ref and data-state this way. Dropping them would leave a row that opens
  // nothing, and without its open colour. className is merged apart, so that a given one adds to
  // the row's look.
  return (
    <button
      type="button"
      className={cn(
        'flex h-8 w-full items-center gap-2 rounded-md px-2 text-left text-sm outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring disabled:cursor-not-allowed disabled:opacity-50 data-[state=open]:bg-accent',
        className,
      )}
      {...props}
    >
      <span className="shrink-0">{title}</span>
      <span className="min-w-0 flex-1 truncate text-right text-muted-foreground">{value}</span>
      <ChevronRight className="size-4 shrink-0 text-muted-foreground" aria-hidden />
    </button>
  );
}
