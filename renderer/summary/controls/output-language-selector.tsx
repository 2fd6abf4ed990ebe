/*
 * Lets the user type the language a summary is written in. The selector is a button that shows the
 * present choice and opens a popover with the input; the input is exported too, for menus that
 * bring their own popover. Typed text and visibility are held by the shared summary controls, so
 * every selector on the page follows the same state.
 */
import { Languages } from 'lucide-react';
import type { ComponentProps } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import { useSummaryControls } from './summary-controls-context.tsx';

/** The language of the summary, in the user's own words. */
export function OutputLanguageSelector({
  popoverSide = 'top',
  modal = false,
}: {
  popoverSide?: ComponentProps<typeof PopoverContent>['side'];
  /** Inside a dialog, which else keeps the keys for itself. */
  modal?: boolean;
}) {
  const { t } = useTranslation('transcript');
  const { outputLanguage, isSummarizing, ...controls } = useSummaryControls();
  // The same choice may stand behind the dialog as well.
  const isInFront = controls.isCustomPromptDialogOpen === modal;
  // The visible flag is shared, so without the check two popovers could open at once. With the
  // dialog open, the selector inside it compares true with true and may open, while one behind it
  // compares true with false and stays shut.
  return (
    <Popover
      open={isInFront && controls.isLanguageInputVisible}
      onOpenChange={controls.handleLanguagePopoverOpenChange}
      modal={modal}
    >
      <PopoverTrigger asChild>
        <Button
          variant="ghost"
          size="sm"
          disabled={isSummarizing}
          className="h-7 min-w-0 max-w-36 shrink rounded-full text-xs"
        >
          <Languages aria-hidden />
          <span className="truncate">{outputLanguage ?? t('outputLanguage')}</span>
        </Button>
      </PopoverTrigger>
      <PopoverContent side={popoverSide} className="w-60 p-2">
        <OutputLanguageInput />
      </PopoverContent>
    </Popover>
  );
}

/** Begins empty: what is typed takes the place of the language, and nothing typed leaves it. */
export function OutputLanguageInput() {
  const { t } = useTranslation('transcript');
  const {
    setLanguageInputValue,
    handleLanguageInputConfirm,
    handleLanguagePopoverOpenChange,
    isSummarizing,
  } = useSummaryControls();
  // The field is given no value, so the present language isn't shown in it; typing is just
  // reported to the controls.
  return (
    <div className="flex gap-1.5">
      <TextField
        autoFocus
        className="h-8"
        placeholder={t('enterLanguage')}
        aria-label={t('outputLanguage')}
        disabled={isSummarizing}
        onChange={({ target }) => setLanguageInputValue(target.value)}
        onKeyDown={(event) => {
          // Keeps typed letters from the key handlers of the components around it, such as a menu
          // or dialog.
          event.stopPropagation();
          // While an input method is composing, Enter and Escape belong to it: Enter picks a
          // candidate and must not confirm half a word.
          if (event.nativeEvent.isComposing) return;
          // Closes without confirming. As the event was stopped above, this is done by hand.
          if (event.key === 'Escape') handleLanguagePopoverOpenChange(false);
          if (event.key !== 'Enter') return;
          event.preventDefault();
          handleLanguageInputConfirm();
        }}
      />
      <Button
        variant="secondary"
        size="icon-sm"
        aria-label={t('selectOutputLanguage')}
        disabled={isSummarizing}
        onClick={handleLanguageInputConfirm}
      >
        ⏎
      </Button>
    </div>
  );
}
