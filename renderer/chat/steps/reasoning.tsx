/*
 * Shows the model's thinking under a button that folds it. An effect notes when streaming began,
 * and at its end turns that into whole seconds for the title and starts the timer that closes the
 * text. The user's own choice, once made, outranks this automatic state.
 */
import { Brain, ChevronDown } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { StatusShimmer } from '#renderer/kit/status-shimmer.tsx';
import { reasoningText } from '#shared/texts/chat-texts.ts';
import { useChoice } from './choices.ts';

/** Long enough to see that the thinking has come to its end. */
const AUTO_CLOSE_DELAY = 1000;

/** What the model has thought. It closes by itself once that is over. */
export function Reasoning({ text, isStreaming }: { text: string; isStreaming: boolean }) {
  const t = useTextLookup('chat');
  const [chosen, choose] = useChoice('reasoning');
  const [isOpenByItself, setOpenByItself] = useState(isStreaming);
  const [seconds, setSeconds] = useState<number>();
  const startedAt = useRef<number>(undefined);
  useEffect(() => {
    if (isStreaming) {
      startedAt.current ??= Date.now();
      setOpenByItself(true);
      return;
    }
    // A message first drawn after its thinking had ended has no start, so it gets neither seconds
    // nor a timer.
    if (startedAt.current === undefined) return;
    // Rounded up: 2300 ms become 3 seconds.
    setSeconds(Math.ceil((Date.now() - startedAt.current) / 1000));
    // Cleared so that a further stretch of thinking is timed from its own start.
    startedAt.current = undefined;
    const timer = setTimeout(() => setOpenByItself(false), AUTO_CLOSE_DELAY);
    // If streaming begins again within the delay, this keeps the old timer from closing the text
    // midway.
    return () => clearTimeout(timer);
  }, [isStreaming]);
  // A choice of false counts too; only undefined falls through to the automatic state.
  const isOpen = chosen ?? isOpenByItself;
  const title = reasoningText({ isStreaming, seconds }, t);
  return (
    <div className="text-muted-foreground text-sm">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => choose(!isOpen)}
        className="flex items-center gap-2 rounded-sm py-0.5 outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
      >
        <Brain aria-hidden className="size-4" />
        {isStreaming ? <StatusShimmer role="presentation">{title}</StatusShimmer> : title}
        <ChevronDown aria-hidden className={cn('size-4 transition-transform', isOpen && 'rotate-180')} />
      </button>
      {isOpen && <p className="mt-1 ml-2 select-text whitespace-pre-wrap border-l pl-3">{text}</p>}
    </div>
  );
}
