/*
 * Draws the entries of the automations list, both saved automations and unfinished conversations,
 * through one shared layout. The two exported rows turn their data into a program, a title and a
 * subtitle, and pass the open and delete callbacks straight through. The layout owns the reference
 * to its list element and hands that element over on opening. Saved automations add a switch, and
 * a fix button when there is a problem; drafts have neither.
 */
import { Ellipsis, X } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { Switch } from '#renderer/kit/switch.tsx';
import { useNow } from '#renderer/kit/use-now.ts';
import type { ShownBuilderDraft } from '#shared/automations/builder.ts';
import type { AutomationProgram } from '#shared/automations/program.ts';
import type { Automation } from '#shared/automations/runs.ts';
import { ago } from '#shared/texts/durations.ts';
import { ServiceLogos } from '../service-marks/service-logos.tsx';

interface RowProps {
  /** The window grows out of the row. */
  onOpen: (row: HTMLElement) => void;
  /**
   * Called straight from the menu item; asking for confirmation is up to the caller.
   */
  onDelete: () => void;
}

export function AutomationListRow({
  automation: { name, program, enabled },
  subtitle,
  problem,
  onToggle,
  ...row
}: RowProps & {
  automation: Automation;
  subtitle: string;
  /**
   * Undefined hides both the red line and the fix button.
   */
  problem: string | undefined;
  onToggle: (enabled: boolean) => void;
}) {
  const { t } = useTranslation('common');
  // A row is dimmed only when it is off and has no problem. One that is off with a problem keeps
  // its full strength, so that the red line and the fix button stand out.
  return (
    <Row
      {...row}
      program={program}
      title={name}
      subtitle={subtitle}
      problem={problem}
      isDim={!enabled && !problem}
    >
      {(open) => (
        <>
          {problem && (
            <Button variant="outline" size="sm" onClick={open}>
              {t('automationFix')}
            </Button>
          )}
          <Switch aria-label={name} checked={enabled} onCheckedChange={onToggle} />
        </>
      )}
    </Row>
  );
}

/**
 * Stands in for the program of a draft until the assistant has proposed one.
 */
const NOTHING: AutomationProgram = { steps: [] };

/** A conversation about an automation that isn't saved yet. */
export function DraftRow({
  draft: { messages, updatedAt },
  ...row
}: RowProps & { draft: ShownBuilderDraft }) {
  const t = useTextLookup('common');
  const now = useNow();
  // The last proposal wins: after a first version and a corrected one, the row shows the name and
  // logos of the corrected one.
  const proposal = messages.findLast((one) => one.role === 'assistant' && one.kind === 'automation');
  const proposed = proposal && 'automation' in proposal ? proposal.automation : undefined;
  // The first thing the user wrote is the title until there is a proposal. If the user asks "Send
  // my notes" and the assistant then proposes an automation named "Notes", the title changes from
  // the first to the second.
  const request = messages.find((one) => one.role === 'user');
  return (
    <Row
      {...row}
      program={proposed?.program ?? NOTHING}
      title={proposed?.name ?? request?.text ?? ''}
      subtitle={ago(updatedAt, t, now)}
    />
  );
}

function Row({
  program,
  title,
  subtitle,
  problem,
  isDim = false,
  onOpen,
  onDelete,
  children,
}: RowProps & {
  program: AutomationProgram;
  title: string;
  subtitle: string;
  problem?: string | undefined;
  isDim?: boolean;
  /**
   * A function rather than plain nodes, so that controls beside the title can open the window from
   * this same row element.
   */
  children?: (open: () => void) => ReactNode;
}) {
  const { t } = useTranslation('common');
  const row = useRef<HTMLLIElement>(null);
  // The element exists only while the row is mounted; without it the call does nothing.
  const open = () => row.current && onOpen(row.current);
  return (
    <li ref={row} className="flex items-center gap-3 rounded-lg border bg-card px-3 py-2.5">
      <ServiceLogos program={program} size="md" className={cn(isDim && 'opacity-50')} />
      <div className={cn('min-w-0 flex-1', isDim && 'opacity-50')}>
        <button
          type="button"
          onClick={open}
          className="block max-w-full truncate rounded-sm text-left font-medium text-sm outline-none hover:underline focus-visible:ring-2 focus-visible:ring-ring"
        >
          {title}
        </button>
        <p className="truncate text-muted-foreground text-xs">{subtitle}</p>
        {problem && (
          <p className="mt-0.5 flex items-center gap-1 text-destructive text-xs">
            <X aria-hidden className="size-3.5 shrink-0" />
            <span className="truncate" title={problem}>
              {problem}
            </span>
          </p>
        )}
      </div>
      {children?.(open)}
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button variant="ghost" size="icon-sm" aria-label={`${title} ${t('more')}`}>
            <Ellipsis aria-hidden />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          <DropdownMenuItem variant="destructive" onSelect={onDelete}>
            {t('delete')}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    </li>
  );
}
