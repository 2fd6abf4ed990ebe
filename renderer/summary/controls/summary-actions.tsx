/*
 * Shows the bar from which a note's first summary is started, in one of two layouts: a summarize
 * button above the options, or an instruction field with the options and a small button beneath.
 * The shared controls decide which, and the toggle in the options row switches between them. The
 * summarize button takes its action from the same controls and is also used by the menu for notes
 * that have a summary.
 */
import './summary-bar.css';
import { RefreshCw, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { CustomPromptDialog } from './custom-prompt-dialog.tsx';
import { type Place, Placed } from './placed.tsx';
import { useSummaryControls } from './summary-controls-context.tsx';
import { SummaryControlsRow } from './summary-controls-row.tsx';

/** For a note that has no summary yet: makes one. */
export function SummaryActions({ place }: { place?: Place }) {
  const { availableSources, isInstructionVisible, isCustomMode } = useSummaryControls();
  // Without a source there is nothing to summarize, so the bar is left out, and the custom prompt
  // dialog with it.
  if (availableSources.length === 0) return null;
  // In custom mode the instruction field stays hidden even if it was switched on, as the options
  // row has no toggle for it then. The dialog stands beside the placed bar and not in it.
  return (
    <>
      <Placed place={place}>
        <div className="summary-bar pointer-events-auto min-w-min max-w-full rounded-3xl bg-popover p-2 shadow-overlay">
          {isInstructionVisible && !isCustomMode ? (
            <div className="grid w-[560px] max-w-full gap-1">
              <InstructionField />
              <div className="flex items-center justify-between gap-2">
                <SummaryControlsRow />
                <SummarizeButton isCompact />
              </div>
            </div>
          ) : (
            <div className="summary-bar-stack flex flex-col items-center gap-2">
              <SummarizeButton />
              <SummaryControlsRow />
            </div>
          )}
        </div>
      </Placed>
      <CustomPromptDialog />
    </>
  );
}

/**
 * hasSummary changes just the wording, not what the press does. The compact form has no visible
 * text, so the label goes to the title.
 */
export function SummarizeButton({ isCompact = false, hasSummary = false }) {
  const { t } = useTranslation('transcript');
  const { isSummarizing, handleExecute } = useSummaryControls();
  // A running summary comes first: with isSummarizing and hasSummary both true, the label says
  // summarizing.
  const label = t(isSummarizing ? 'summarizing' : hasSummary ? 'regenerateSummary' : 'generateSummary');
  return (
    <Button
      size={isCompact ? 'icon-sm' : 'default'}
      className="rounded-full"
      disabled={isSummarizing}
      title={isCompact ? label : undefined}
      aria-label={label}
      onClick={handleExecute}
    >
      {!isSummarizing && <RefreshCw aria-hidden />}
      {!isCompact && label}
    </Button>
  );
}

function InstructionField() {
  const { t } = useTranslation('transcript');
  const { t: tCommon } = useTranslation('common');
  const { additionalInstruction, setAdditionalInstruction, setIsInstructionVisible } = useSummaryControls();
  // Closing discards the instruction as well as hiding it. Text left behind would keep the toggle
  // in the options row coloured. The toggle itself hides the field and leaves the text.
  const drop = () => {
    setAdditionalInstruction('');
    setIsInstructionVisible(false);
  };
  return (
    <div className="flex items-start gap-1 pl-2">
      <textarea
        // biome-ignore lint/a11y/noAutofocus: the user has just asked for it
        autoFocus
        rows={1}
        value={additionalInstruction}
        placeholder={t('additionalInstructionPlaceholder')}
        aria-label={t('addInstruction')}
        // Grows with its text, up to eight lines.
        className="field-sizing-content max-h-[calc(8lh+0.75rem)] min-w-0 flex-1 resize-none bg-transparent py-1.5 text-sm outline-none placeholder:text-muted-foreground"
        onChange={({ target }) => setAdditionalInstruction(target.value)}
        onKeyDown={({ key, nativeEvent }) => {
          // Escape during composition cancels the input method's suggestion, and must not throw
          // the whole instruction away.
          if (key === 'Escape' && !nativeEvent.isComposing) drop();
        }}
      />
      <Button
        variant="ghost"
        size="icon-sm"
        className="rounded-full"
        aria-label={tCommon('close')}
        onClick={drop}
      >
        <X aria-hidden />
      </Button>
    </div>
  );
}
