/*
 * Draws the dialog for editing the keywords of a note, with those inherited from folders above the
 * text. It keeps no state: the text comes in as context, each keystroke goes out through
 * onContextChange, and extraction, restoring and presets are likewise callbacks whose results
 * return as new props. Since changes have already gone out by then, the buttons at the end merely
 * close the dialog.
 */
import { FileText, WandSparkles } from 'lucide-react';
import type { ComponentProps } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { TextArea } from '#renderer/kit/text-field.tsx';
import type { FolderKeywords } from '#shared/notes/keywords.ts';
import { InheritedFolderKeywordsList } from './inherited-folder-keywords-list.tsx';
import type { KeywordPreset } from './use-context-settings.ts';

/** Where the user writes the names and terms that will be said. What is typed is saved by itself. */
export function ContextSettingsDialog({
  open,
  onOpenChange,
  onCloseAutoFocus,
  context,
  inheritedKeywords,
  onContextChange,
  onExtractFromSlides,
  onRestorePrevious,
  onAppendFromPreset,
  presets,
  isExtracting,
  isLoading,
  hasSlides,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * Handed to DialogContent only if given, for a caller that wants to decide where the focus goes
   * after closing.
   */
  onCloseAutoFocus?: ComponentProps<typeof DialogContent>['onCloseAutoFocus'];
  /**
   * The text area is controlled by this, so typing shows only if the caller passes the changed
   * text back.
   */
  context: string;
  /**
   * Shown for reading, apart from the editable text; onContextChange never includes them.
   */
  inheritedKeywords: readonly FolderKeywords[];
  onContextChange: (text: string) => void;
  onExtractFromSlides: () => void;
  /**
   * Its presence is the condition for the restore button: without it there is nothing to offer and
   * the button isn't drawn.
   */
  onRestorePrevious?: (() => void) | undefined;
  /**
   * Gets the keywords of the clicked preset alone. Joining them to the present text is up to the
   * caller.
   */
  onAppendFromPreset: (text: string) => void;
  /**
   * Keywords of other notes, keyed by noteId, so each note may appear only once. In the list their
   * `context` is renamed to `keywords`, because the dialog's own text already has that name.
   */
  presets: readonly KeywordPreset[];
  /**
   * Besides locking the controls, this swaps the icon of the extract button for a spinner and
   * changes its wording.
   */
  isExtracting: boolean;
  isLoading: boolean;
  /**
   * Without slides the extract button stays visible but disabled.
   */
  hasSlides: boolean;
}) {
  const { t } = useTranslation('transcript');
  const { t: tCommon } = useTranslation('common');
  // Locks the text area, the presets and the buttons of the dialog together. Otherwise the user
  // could type or append while text is still being loaded or extracted, and two changes to the
  // same text would cross.
  const isShut = isLoading || isExtracting;
  // Sets the layout in several places at once: with presets the dialog may grow to 840px and gets
  // two columns on wider screens, without them it stays at 500px with the text area alone.
  const hasPresets = presets.length > 0;
  // Shared by the close and confirm buttons, which do the same: confirming saves nothing extra,
  // and closing discards nothing.
  const close = () => onOpenChange(false);

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        className={hasPresets ? 'max-w-[840px]' : 'max-w-[500px]'}
        {...(onCloseAutoFocus && { onCloseAutoFocus })}
      >
        <DialogHeader>
          <DialogTitle>{t('keywordsSettings')}</DialogTitle>
          <DialogDescription>{t('keywordsDescription')}</DialogDescription>
        </DialogHeader>
        <InheritedFolderKeywordsList items={inheritedKeywords} />
        <div className={cn('grid gap-4', hasPresets && 'sm:grid-cols-2')}>
          <TextArea
            aria-label={t('keywordsSettings')}
            className="h-[340px] leading-relaxed"
            placeholder={t('contextPlaceholder')}
            value={context}
            disabled={isShut}
            onChange={(event) => onContextChange(event.target.value)}
          />
          {hasPresets && (
            <section className="flex h-[340px] flex-col gap-2">
              <h3 className="font-medium text-sm">{t('keywordPresets')}</h3>
              <ul className="grid min-h-0 flex-1 auto-rows-min gap-1 overflow-y-auto pb-6 [mask-image:linear-gradient(to_bottom,black_calc(100%-24px),transparent)]">
                {presets.map(({ noteId, title, context: keywords }) => (
                  <li key={noteId}>
                    <button
                      type="button"
                      disabled={isShut}
                      className="flex w-full gap-2 rounded-md px-2 py-1.5 text-left text-sm outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset disabled:opacity-50"
                      onClick={() => onAppendFromPreset(keywords)}
                    >
                      <FileText className="mt-0.5 size-4 shrink-0 text-muted-foreground" aria-hidden />
                      <span className="min-w-0">
                        <span className="block truncate">{title}</span>
                        <span className="line-clamp-2 text-muted-foreground text-xs">{keywords}</span>
                      </span>
                    </button>
                  </li>
                ))}
              </ul>
            </section>
          )}
        </div>
        {onRestorePrevious && (
          <Button
            variant="outline"
            size="sm"
            className="justify-self-start"
            disabled={isShut}
            onClick={onRestorePrevious}
          >
            {tCommon('legacyKeywordRecovery.title')}
          </Button>
        )}
        <DialogFooter>
          <Button
            variant="outline"
            className="mr-auto"
            disabled={isShut || !hasSlides}
            onClick={onExtractFromSlides}
          >
            {isExtracting ? <Spinner /> : <WandSparkles aria-hidden />}
            {t(isExtracting ? 'extracting' : 'extractFromSlides')}
          </Button>
          <Button variant="outline" disabled={isShut} onClick={close}>
            {tCommon('close')}
          </Button>
          <Button disabled={isShut} onClick={close}>
            {tCommon('confirm')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
