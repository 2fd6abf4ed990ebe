/*
 * Controls for switching the note AI on and off, choosing review mode and settling its
 * suggestions. They keep no state here: current values come in as props, a press goes out through
 * a callback, and a switch shows the new value only once the parent passes it back.
 */
import { ListChecks, Power } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { Switch } from '#renderer/kit/switch.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';

/**
 * Ties the words to the switch, so that a click on the label flips it too. As the id is fixed, it
 * is unique only while one chip is mounted.
 */
const TOGGLE_ID = 'notetaker-ai-toggle';
const REVIEW_ID = 'review-mode-toggle';

export function NotetakerToggleChip({
  enabled,
  onToggle,
}: {
  enabled: boolean;
  /**
   * Gets the wanted state, not the present one: with enabled false, a press calls it with true.
   */
  onToggle: (enabled: boolean) => void;
}) {
  const { t } = useTranslation('slideViewer');
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <span className="flex h-8 items-center gap-2 rounded-full px-3 text-sm">
          <label htmlFor={TOGGLE_ID}>{t('notetakerAi')}</label>
          <Switch id={TOGGLE_ID} size="compact" checked={enabled} onCheckedChange={onToggle} />
        </span>
      </TooltipTrigger>
      <TooltipContent className="max-w-64">
        {t(enabled ? 'autoFillActive' : 'notetakerAiDescription')}
      </TooltipContent>
    </Tooltip>
  );
}

/**
 * Tooltip and popover share one button: both triggers use asChild, so their handlers end up on the
 * same element. Hovering explains the mode, clicking opens the switch.
 */
export function ReviewModeMenu({
  reviewMode,
  onReviewModeChange,
}: {
  reviewMode: boolean;
  onReviewModeChange: (enabled: boolean) => void;
}) {
  const { t } = useTranslation('slideViewer');
  return (
    <Popover>
      <Tooltip>
        <TooltipTrigger asChild>
          <PopoverTrigger asChild>
            <Button variant="ghost" size="icon" className="rounded-full" aria-label={t('reviewMode')}>
              <ListChecks aria-hidden />
            </Button>
          </PopoverTrigger>
        </TooltipTrigger>
        <TooltipContent className="max-w-64">{t('reviewModeDescription')}</TooltipContent>
      </Tooltip>
      <PopoverContent
        side="top"
        className="flex w-56 items-center justify-between p-3 text-sm"
        // Whoever was writing goes on there.
        onCloseAutoFocus={(event) => event.preventDefault()}
      >
        <label htmlFor={REVIEW_ID}>{t('reviewMode')}</label>
        <Switch id={REVIEW_ID} size="compact" checked={reviewMode} onCheckedChange={onReviewModeChange} />
      </PopoverContent>
    </Popover>
  );
}

/**
 * Goes one way only and so takes no state. The icon has no words, so one label serves both screen
 * readers and the tooltip.
 */
export function NotetakerOffButton({ onTurnOff }: { onTurnOff: () => void }) {
  const label = useTranslation('slideViewer').t('turnOffNotetakerAi');
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button variant="ghost" size="icon" className="rounded-full" aria-label={label} onClick={onTurnOff}>
          <Power aria-hidden />
        </Button>
      </TooltipTrigger>
      <TooltipContent>{label}</TooltipContent>
    </Tooltip>
  );
}

export function NotetakerReviewActions({
  suggestionCount,
  onAcceptAll,
  onRejectAll,
}: {
  /**
   * Handed to the translation as count, the name by which i18next picks the plural form. Zero is
   * not handled here; the floating panel mounts this only above zero.
   */
  suggestionCount: number;
  onAcceptAll: () => void;
  onRejectAll: () => void;
}) {
  const { t } = useTranslation('slideViewer');
  return (
    <div className="flex min-w-0 items-center gap-0.5">
      <span className="truncate px-1 text-muted-foreground tabular-nums">
        {t('pendingSuggestions', { count: suggestionCount })}
      </span>
      <Button variant="ghost" size="sm" className="rounded-full px-2.5" onClick={onRejectAll}>
        {t('undoChanges')}
      </Button>
      <Button size="sm" className="rounded-full px-2.5" onClick={onAcceptAll}>
        {t('acceptAll')}
      </Button>
    </div>
  );
}
