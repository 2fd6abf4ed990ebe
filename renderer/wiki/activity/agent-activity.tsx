/*
 * Draws the agent's activity as a log of recent steps, with a line for the notes being worked on
 * above them. The steps come from the feed passed in, while that line and the pulsing dot come
 * from the wiki's progress. The log holds its place at the end through its layout rather than by
 * scrolling in code. Each step is drawn by its kind: as a message, a card with a status, or a
 * plain line that may unfold.
 */
import { ArrowDown, BookOpen, Check, ChevronDown, Wrench, X } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MessageResponse } from '#renderer/chat/markdown/message-response.tsx';
import { stripNonWebLinks } from '#renderer/chat/messages/wiki-citations.ts';
import { Badge } from '#renderer/kit/badge.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { StatusShimmer } from '#renderer/kit/status-shimmer.tsx';
import type { WikiActivityEvent } from '#shared/wiki/records.ts';
import { Card } from '../build/card.tsx';
import { WikiPulseDot } from '../updating-dot.tsx';
import { isWikiUpdating, useWikiProgress } from '../wiki-reads.ts';

const MOST_SHOWN = 20;

/** What the agent is doing, step by step. */
export function AgentActivity({ feed }: { feed: readonly WikiActivityEvent[] }) {
  const { t } = useTranslation('wiki');
  const progress = useWikiProgress();
  // A title alone is enough to replace the empty state, even before the first step has come.
  const notes = progress?.activeNoteTitle;
  // Takes the newest steps in their order: of 50 events, the 31st to the 50th. A shorter feed is
  // shown whole.
  const steps = feed.slice(-MOST_SHOWN);
  return (
    <Card className="flex h-full min-h-72 flex-col p-0">
      <h2 className="flex items-center gap-2 border-b px-4 py-3 font-medium text-sm">
        {t('agentActivity')}
        {isWikiUpdating(progress) && <WikiPulseDot />}
      </h2>
      {steps.length === 0 && !notes ? (
        <div className="m-auto grid max-w-72 justify-items-center gap-1 p-6 text-center text-sm">
          <BookOpen aria-hidden className="mb-2 size-6 text-muted-foreground" strokeWidth={1.5} />
          <p className="font-medium">{t('activityEmptyTitle')}</p>
          <p className="text-muted-foreground">{t('activityEmptyDescription')}</p>
        </div>
      ) : (
        <Log>
          {notes && <StatusShimmer className="truncate text-xs">{notes}</StatusShimmer>}
          {steps.map((step) => (
            <Step key={step.id} {...step} />
          ))}
        </Log>
      )}
    </Card>
  );
}

/** Stays at its end while it grows, until the reader goes up. */
function Log({ children }: { children: ReactNode }) {
  const { t } = useTranslation('chat');
  const scroller = useRef<HTMLDivElement>(null);
  // In the reversed column `scrollTop` is 0 at the end and negative above it. At -10 the reader
  // still counts as being at the end; at -100 the button appears, and scrolling to 0 brings them
  // back.
  const [isAtEnd, setAtEnd] = useState(true);
  // The children sit in one inner block, so reversing the column doesn't reverse their order. Its
  // automatic bottom margin holds a short log at the top instead of the bottom.
  return (
    <div className="relative min-h-0 flex-1">
      <div
        ref={scroller}
        role="log"
        // Turned round, its end is where a browser keeps it by itself.
        className="absolute inset-0 flex flex-col-reverse overflow-y-auto"
        onScroll={({ currentTarget }) => setAtEnd(currentTarget.scrollTop > -24)}
      >
        <div className="mb-auto flex flex-col gap-3 p-4 text-sm">{children}</div>
      </div>
      {!isAtEnd && (
        <Button
          size="icon"
          variant="outline"
          aria-label={t('scrollToLatest')}
          className="-translate-x-1/2 absolute bottom-3 left-1/2 size-8 rounded-full shadow-sm"
          onClick={() => scroller.current?.scrollTo({ top: 0, behavior: 'smooth' })}
        >
          <ArrowDown aria-hidden />
        </Button>
      )}
    </div>
  );
}

function Step({ kind, title, body, status }: WikiActivityEvent) {
  // Messages leave here, before the head and the status badge are built. One without a body shows
  // its title.
  if (kind === 'agent_message') {
    return (
      <MessageResponse className="[overflow-wrap:anywhere]">
        {stripNonWebLinks(body ?? title)}
      </MessageResponse>
    );
  }
  const isCall = kind === 'tool' || kind === 'file';
  // Calls with a body and errors start unfolded; other steps with a body start folded. The value
  // stays the same while the step's kind and the presence of its body do, so later renders leave
  // alone what the reader has folded.
  const isOpen = isCall ? body !== undefined : kind === 'error';
  const head = (
    <>
      {isCall && <Wrench aria-hidden className="size-4 shrink-0 text-muted-foreground" />}
      <span className="min-w-0 flex-1 truncate">{title}</span>
      {isCall && <StatusBadge status={status} />}
    </>
  );
  const look = isCall ? 'rounded-md border px-3 py-2' : 'text-muted-foreground';
  const row = 'flex items-center gap-2';
  // With nothing to unfold, a plain row is drawn, without an arrow that would do nothing.
  if (body === undefined) return <div className={`${look} ${row}`}>{head}</div>;
  return (
    <details open={isOpen} className={`group ${look}`}>
      <summary
        className={`${row} cursor-pointer list-none rounded-sm outline-none focus-visible:ring-2 focus-visible:ring-ring`}
      >
        {head}
        <ChevronDown aria-hidden className="size-4 shrink-0 transition-transform group-open:rotate-180" />
      </summary>
      <p className="mt-1.5 select-text whitespace-pre-wrap text-muted-foreground text-xs [overflow-wrap:anywhere]">
        {body}
      </p>
    </details>
  );
}

/**
 * Looked up by the event's status, so each status needs an entry here. A running step has no icon,
 * just its text.
 */
const STATUS = {
  running: { text: 'actionStatusRunning', Icon: undefined },
  completed: { text: 'actionStatusDone', Icon: Check },
  error: { text: 'actionStatusFailed', Icon: X },
} as const;

function StatusBadge({ status }: Pick<WikiActivityEvent, 'status'>) {
  const { t } = useTranslation('chat');
  const { text, Icon } = STATUS[status];
  return (
    <Badge variant={status === 'error' ? 'destructive' : 'secondary'}>
      {Icon && <Icon aria-hidden />}
      {t(text)}
    </Badge>
  );
}
