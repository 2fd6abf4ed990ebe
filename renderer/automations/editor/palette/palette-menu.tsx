/*
 * Offers the steps of the palette in a dropdown, grouped and with lines between the groups. A pick
 * reports only the entry's key; making the step and placing it is left to `onPick`. Entries whose
 * service isn't connected stay visible but can't be picked.
 */
import { Plus } from 'lucide-react';
import { Fragment } from 'react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { cn } from '#renderer/kit/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import type { McpService } from '#shared/automations/services.ts';
import { GROUPS, PALETTE, type PaletteKey, paletteReady } from './palette-steps.ts';
import { KindIcon } from './step-icon.tsx';

interface PaletteProps {
  /**
   * Passed to `paletteReady` for each entry, which decides whether it can be picked.
   */
  connected: readonly McpService[];
  onPick: (key: PaletteKey) => void;
}

/**
 * `GROUPS` sets the order of the groups and `PALETTE` the order within one. So 'orvoAppend', last
 * in `PALETTE`, is still offered right after 'aiWrite', as both belong to 'note'. The line is
 * drawn before each group but the first, which leaves none at the edges.
 */
function PaletteItems({ connected, onPick }: PaletteProps) {
  const t = useTextLookup('common');
  return GROUPS.map((group, index) => (
    <Fragment key={group}>
      {index > 0 && <DropdownMenuSeparator />}
      {PALETTE.filter((entry) => entry.group === group).map((entry) => {
        // An entry that isn't ready also carries a note, so that the user learns why it is grey.
        const isReady = paletteReady(entry, connected);
        return (
          <DropdownMenuItem key={entry.key} disabled={!isReady} onSelect={() => onPick(entry.key)}>
            <KindIcon icon={entry.icon} />
            {t(entry.labelKey)}
            {!isReady && (
              <span className="ml-auto pl-3 text-muted-foreground text-xs">
                {t('automationPaletteNotConnected')}
              </span>
            )}
          </DropdownMenuItem>
        );
      })}
    </Fragment>
  ));
}

/** Adds a step: at the end of a list with a wide button, else with a small one between two steps. */
export function InsertMenu({ connected, onPick, end = false }: PaletteProps & { end?: boolean }) {
  // The small button holds nothing but an icon hidden from screen readers, so it needs a label of
  // its own. The wide one is named by its visible text.
  const t = useTextLookup('common');
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        aria-label={end ? undefined : t('automationFlowInsert')}
        className={cn(
          'flex items-center justify-center border bg-background text-muted-foreground outline-none transition-colors hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring data-[state=open]:text-foreground',
          end
            ? 'h-8 w-full gap-1.5 rounded-md border-dashed bg-transparent text-xs hover:bg-accent/50'
            : 'size-5 rounded-full',
        )}
      >
        <Plus aria-hidden className="size-3.5" />
        {end && t('automationFlowAddStep')}
      </DropdownMenuTrigger>
      {/* What was added may have taken the focus: the button doesn't take it back. */}
      <DropdownMenuContent align="center" onCloseAutoFocus={(event) => event.preventDefault()}>
        <PaletteItems connected={connected} onPick={onPick} />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
