/*
 * Shows which of the note's sources go into the summary and lets the user switch them on and off.
 * The button's label, count and tooltip come from one shared text helper, and the menu's
 * checkboxes work on the same lists from the summary controls context. While a summary is being
 * written, both the trigger and the checkboxes are disabled.
 */
import { ChevronDown } from 'lucide-react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { summarySourceLabel, summarySourcesText } from '#shared/texts/summary-texts.ts';
import { useSummaryControls } from './summary-controls-context.tsx';

/** What the summary is made from, of what the note has. */
export function SummarySourceSelector() {
  const t = useTextLookup('transcript');
  const { availableSources, selectedSources, isSummarizing } = useSummaryControls();
  // With no source available there is nothing to choose, so no button is shown. The hooks above
  // have to run before this return, as React wants the same hooks on each render.
  if (availableSources.length === 0) return null;
  const { label, selectedCount, tooltip } = summarySourcesText(selectedSources, availableSources, t);
  return (
    <DropdownMenu>
      <Tooltip>
        <TooltipTrigger asChild>
          <DropdownMenuTrigger asChild disabled={isSummarizing}>
            <Button variant="ghost" size="sm" className="h-7 rounded-full text-xs">
              {label}
              {selectedCount !== undefined && (
                <span className="grid size-4 place-content-center rounded-full bg-primary font-semibold text-[10px] text-primary-foreground">
                  {selectedCount}
                </span>
              )}
              <ChevronDown className="size-3 opacity-50" aria-hidden />
            </Button>
          </DropdownMenuTrigger>
        </TooltipTrigger>
        <TooltipContent>{tooltip}</TooltipContent>
      </Tooltip>
      <DropdownMenuContent align="start" onCloseAutoFocus={(event) => event.preventDefault()}>
        <SummarySourceItems />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** The menu stays open while they are switched. */
export function SummarySourceItems() {
  const t = useTextLookup('transcript');
  const { availableSources, selectedSources, toggleSource, isSummarizing } = useSummaryControls();
  // Two handlers share a click: `onCheckedChange` toggles the source, and preventing the default
  // of `onSelect` keeps the menu open. The new checked value is ignored, as the tick follows
  // `selectedSources`. The items are disabled on their own as well, for a summary that starts
  // while the menu is open.
  return availableSources.map((source) => (
    <DropdownMenuCheckboxItem
      key={source}
      checked={selectedSources.includes(source)}
      disabled={isSummarizing}
      onCheckedChange={() => toggleSource(source)}
      onSelect={(event) => event.preventDefault()}
    >
      {summarySourceLabel(source, availableSources, t)}
    </DropdownMenuCheckboxItem>
  ));
}
