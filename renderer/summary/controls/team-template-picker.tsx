/*
 * Picks what a summary in a team space is written with: one of the team's templates, the default
 * or a custom prompt. The choice is spread over two values of the summary controls context, the
 * custom mode and the team's active template, and custom mode wins where both are set. The button
 * shows the outcome and the menu items change it through the context.
 */
import { Check, ChevronDown, LayoutTemplate, Menu, PenLine } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Badge } from '#renderer/kit/badge.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { useSummaryControls } from './summary-controls-context.tsx';

/** In a team space: one of the team's templates, the usual summary, or a prompt of the user's own. */
export function TeamTemplatePicker() {
  const { t } = useTranslation('transcript');
  const { isCustomMode, isSummarizing, team } = useSummaryControls();
  const { activeTemplate } = team;
  // Custom mode is tested first, here and in the label, so a template that is still active doesn't
  // show through while it is on.
  const Icon = isCustomMode ? PenLine : activeTemplate ? LayoutTemplate : Menu;
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild disabled={isSummarizing}>
        <Button
          variant="ghost"
          size="sm"
          aria-label={t('teamTemplates.pickerLabel')}
          className={cn(
            'h-7 max-w-44 rounded-full text-xs',
            (isCustomMode || activeTemplate) && 'text-primary hover:text-primary',
          )}
        >
          <Icon aria-hidden />
          <span className="truncate">{isCustomMode ? 'Custom' : (activeTemplate?.name ?? t('default'))}</span>
          <ChevronDown className="size-3 opacity-50" aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" className="w-64">
        <TeamTemplateItems />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

export function TeamTemplateItems() {
  const { t } = useTranslation('transcript');
  const { t: tCommon } = useTranslation('common');
  const { isCustomMode, setIsCustomMode, selectTemplate, team } = useSummaryControls();
  // `defaultTemplateId` only decides which row has the badge. The tick follows the active
  // template, so the two can be on different rows.
  const { templates, defaultTemplateId } = team.settings;
  // In custom mode no template counts as active. With template 'a' active and custom mode on,
  // `activeId` is undefined: 'a' loses its tick, `isCustomMode` rules out the default row, and the
  // custom row has the tick. An active template that isn't among `templates` leaves every row
  // unticked.
  const activeId = isCustomMode ? undefined : team.activeTemplate?.id;
  return (
    <>
      <DropdownMenuLabel>{t('teamTemplates.teamSection')}</DropdownMenuLabel>
      {templates.length === 0 && (
        <p className="px-2 py-1.5 text-muted-foreground text-sm">{t('teamTemplates.pickerEmpty')}</p>
      )}
      {templates.map(({ id, name }) => (
        <TemplateItem key={id} isChecked={id === activeId} onSelect={() => selectTemplate(id)}>
          <span className="flex items-center gap-1.5">
            <span className="truncate">{name}</span>
            {id === defaultTemplateId && <Badge variant="secondary">{t('teamTemplates.defaultBadge')}</Badge>}
          </span>
          <span className="block truncate text-muted-foreground text-xs">
            {tCommon('workspacePrompts.common')}
          </span>
        </TemplateItem>
      ))}
      <DropdownMenuSeparator />
      <TemplateItem isChecked={!isCustomMode && !activeId} onSelect={() => selectTemplate(null)}>
        {t('teamTemplates.defaultSummary')}
      </TemplateItem>
      <TemplateItem isChecked={isCustomMode} onSelect={() => setIsCustomMode(true)}>
        {t('customPrompt')}
      </TemplateItem>
    </>
  );
}

/**
 * A menu row that acts as a radio item without a radio group, so its role and `aria-checked` are
 * set by hand. The check mark is made invisible rather than left out, which keeps its space and
 * the texts aligned.
 */
function TemplateItem({
  isChecked,
  onSelect,
  children,
}: {
  isChecked: boolean;
  onSelect: () => void;
  children: ReactNode;
}) {
  return (
    <DropdownMenuItem role="menuitemradio" aria-checked={isChecked} onSelect={onSelect}>
      <Check className={cn(!isChecked && 'invisible')} aria-hidden />
      <span className="min-w-0 flex-1">{children}</span>
    </DropdownMenuItem>
  );
}
