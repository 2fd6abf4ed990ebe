/*
 * Lets the user write a prompt, choose sources, language and model for it, and run it. Text,
 * history and open state all come from the shared summary controls, so the dialog keeps no state
 * of its own and must stand within their provider. A press on an earlier prompt writes it into the
 * same text the field shows, from where it can be edited and then run by button or keyboard. While
 * a summary is being written, the field, the history and the run button are disabled.
 */
import { FileText, Play, Trash2 } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { TextArea } from '#renderer/kit/text-field.tsx';
import { promptPreview } from '../custom-prompts.ts';
import { OutputLanguageSelector } from './output-language-selector.tsx';
import { useSummaryControls } from './summary-controls-context.tsx';
import { SummaryModelSelector } from './summary-controls-row.tsx';
import { SummarySourceSelector } from './summary-source-selector.tsx';

/** For a prompt of the user's own, and those used before. */
export function CustomPromptDialog() {
  const { t } = useTranslation('transcript');
  const controls = useSummaryControls();
  const { customPromptText, updateCustomPrompt, handleCustomPromptExecute, isSummarizing } = controls;
  // Guards both the button and the keyboard. A prompt of blanks counts as empty: three spaces trim
  // to nothing, so it can't be run.
  const canRun = customPromptText.trim() !== '' && !isSummarizing;
  return (
    <Dialog
      open={controls.isCustomPromptDialogOpen}
      onOpenChange={controls.handleCustomPromptDialogOpenChange}
    >
      <DialogContent className="max-w-[840px]">
        <DialogHeader>
          <DialogTitle>{t('customPromptDialogTitle')}</DialogTitle>
          <DialogDescription>{t('customPromptDialogDescription')}</DialogDescription>
        </DialogHeader>
        <div className="grid grid-cols-[minmax(0,1fr)_280px] gap-5">
          <TextArea
            autoFocus
            className="min-h-[340px]"
            value={customPromptText}
            placeholder={t('customPromptPlaceholder')}
            aria-label={t('promptInput')}
            disabled={isSummarizing}
            onChange={({ target }) => updateCustomPrompt(target.value)}
            onKeyDown={(event) => {
              // Enter alone still makes a new line, as prompts may have several. With Ctrl or the
              // Command key it runs the prompt.
              if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
              // Comes before the check below, so the shortcut never adds a line break, even when
              // there is nothing to run.
              event.preventDefault();
              // The key press doesn't go through the button, so its disabled state wouldn't stop
              // it; the same condition has to be asked here.
              if (canRun) handleCustomPromptExecute();
            }}
          />
          <PromptHistory />
        </div>
        <div className="flex flex-wrap items-center justify-between gap-2">
          <div className="flex min-w-0 items-center gap-1">
            <SummarySourceSelector />
            <OutputLanguageSelector modal />
            <SummaryModelSelector />
          </div>
          <Button disabled={!canRun} onClick={handleCustomPromptExecute}>
            {isSummarizing ? <Spinner /> : <Play aria-hidden />}
            {t(isSummarizing ? 'summarizing' : 'execute')}
          </Button>
        </div>
      </DialogContent>
    </Dialog>
  );
}

/**
 * Earlier prompts, each with a button to delete it. Choosing one replaces what is in the field,
 * unsaved typing included, but doesn't run it. The row shows a shortened preview and keeps the
 * full text in its title, and the full text is what gets put in the field.
 */
function PromptHistory() {
  const { t } = useTranslation('transcript');
  const { customPromptHistory, updateCustomPrompt, deleteCustomPromptHistoryItem, isSummarizing } =
    useSummaryControls();
  // Using and deleting are two buttons side by side, since a button can't hold another. The delete
  // button is just transparent until hovered or focused, so the keyboard still reaches it.
  return (
    <section className="flex min-w-0 flex-col gap-2">
      <h3 className="font-medium text-muted-foreground text-xs">{t('customPromptHistory')}</h3>
      {customPromptHistory.length === 0 ? (
        <p className="grid flex-1 place-content-center rounded-lg border border-dashed p-6 text-center text-muted-foreground text-sm">
          {t('noCustomPromptHistory')}
        </p>
      ) : (
        <ul className="mask-b-from-90% max-h-[316px] overflow-y-auto pb-6">
          {customPromptHistory.map(({ id, text }) => (
            <li key={id} className="group flex items-center rounded-md hover:bg-accent">
              <button
                type="button"
                disabled={isSummarizing}
                title={text}
                className="flex min-w-0 flex-1 items-center gap-2 rounded-md px-2 py-1.5 text-left text-sm outline-none focus-visible:ring-2 focus-visible:ring-ring disabled:opacity-50"
                onClick={() => updateCustomPrompt(text)}
              >
                <FileText className="size-4 shrink-0 text-muted-foreground" aria-hidden />
                <span className="truncate">{promptPreview(text)}</span>
              </button>
              <Button
                variant="ghost"
                size="icon-sm"
                className="size-7 opacity-0 focus-visible:opacity-100 group-hover:opacity-100"
                disabled={isSummarizing}
                aria-label={t('deleteCustomPromptHistoryItem')}
                onClick={() => deleteCustomPromptHistoryItem(id)}
              >
                <Trash2 aria-hidden />
              </Button>
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}
