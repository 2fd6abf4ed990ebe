/*
 * Lets the user switch between the default summary prompt and a custom one through a dropdown. The
 * trigger and the radio items both read the mode from the summary controls context, so the
 * button's icon, label and tint follow a choice without any state kept here. The items are a
 * component apart, which needs a menu and the controls context around it wherever it is rendered.
 */
import { ChevronDown, Menu, Plus } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { useSummaryControls } from './summary-controls-context.tsx';

/** The usual prompt, or one of the user's own. */
export function SummaryModeSelector() {
  const { t } = useTranslation('transcript');
  const { isCustomMode, isSummarizing } = useSummaryControls();
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild disabled={isSummarizing}>
        <Button
          variant="ghost"
          size="sm"
          aria-label={t(isCustomMode ? 'customPrompt' : 'default')}
          className={cn('h-7 rounded-full text-xs', isCustomMode && 'text-primary hover:text-primary')}
        >
          {isCustomMode ? <Plus aria-hidden /> : <Menu aria-hidden />}
          {isCustomMode ? 'Custom' : t('default')}
          <ChevronDown className="size-3 opacity-50" aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start">
        <SummaryModeItems />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** `reopensDialog`: also the mode that is on already leads to the user's prompt. */
export function SummaryModeItems({ reopensDialog = false }) {
  const { t } = useTranslation('transcript');
  const { isCustomMode, setIsCustomMode } = useSummaryControls();
  const choose = (mode: string) => {
    const isCustom = mode === 'custom';
    // Choosing the mode that is already on is dropped, except for 'custom' with `reopensDialog`.
    // With custom on, picking it again calls `setIsCustomMode(true)` only if the flag is set,
    // while picking the default when it is on does nothing in either case.
    if (isCustom !== isCustomMode || (isCustom && reopensDialog)) setIsCustomMode(isCustom);
  };
  return (
    <DropdownMenuRadioGroup value={isCustomMode ? 'custom' : 'default'} onValueChange={choose}>
      <DropdownMenuRadioItem value="default">
        <Menu aria-hidden />
        {t('default')}
      </DropdownMenuRadioItem>
      <DropdownMenuRadioItem value="custom">
        <Plus aria-hidden />
        {t('customPrompt')}
      </DropdownMenuRadioItem>
    </DropdownMenuRadioGroup>
  );
}
