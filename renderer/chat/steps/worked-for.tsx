import { ChevronDown, ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { StatusShimmer } from '#renderer/kit/status-shimmer.tsx';
import { workDurationText } from '#shared/texts/durations.ts';
import { useChoice } from './choices.ts';

/** Writes a number of seconds; the shortest time is one. */
export function useDuration(): (seconds: number) => string {
  const t = useTextLookup('common');
  return (seconds) => workDurationText(seconds, t);
}

interface WorkedForProps {
  seconds: number;
  working: boolean;
  /** For the user's answer. */
  waiting?: boolean;
  /** Nothing is called right now. */
  thinking?: boolean;
  /** An automation, not an answer. */
  ran?: boolean;
  children: ReactNode;
}

/** How long something has taken, over the steps that it took. Folded away when it is done, unless the user opened it. */
export function WorkedFor({
  seconds,
  working,
  waiting = false,
  thinking = false,
  ran = false,
  children,
}: WorkedForProps) {
  const { t } = useTranslation('common');
  const writeDuration = useDuration();
  const [chosen, choose] = useChoice('steps');
  const isOpen = chosen ?? (working || ran || waiting);
  const time = writeDuration(seconds);
  const title = working
    ? t(ran ? 'automationRunningFor' : 'automationWorkingFor', { time })
    : t(ran ? 'automationRanFor' : 'automationWorkedFor', { time });
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <div className="flex flex-col gap-2">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => choose(!isOpen)}
        className="flex w-fit items-center gap-1 rounded-sm text-muted-foreground text-sm outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
      >
        {working && thinking ? (
          // The seconds aren't read out one by one.
          <StatusShimmer role="presentation">{title}</StatusShimmer>
        ) : (
          <span className="font-medium">{title}</span>
        )}
        <Chevron aria-hidden className="size-4" />
      </button>
      {isOpen && <div className="flex flex-col gap-2">{children}</div>}
    </div>
  );
}
