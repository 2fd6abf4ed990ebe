import { defaultRangeExtractor, type Range, useVirtualizer } from '@tanstack/react-virtual';
import { ArrowDown } from 'lucide-react';
import { type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { useIsRecordingElsewhere } from '#renderer/recording/recording-overlay.tsx';
import { type ChatUiMessage, getMessageText } from '#shared/chat/message.ts';
import type { Conversation } from '../state/conversation.ts';
import { MessageChoices } from '../steps/choices.ts';

const OVERSCAN = 3;
const GAP = 24;
/** Below the last message, for the pill that tells of a recording elsewhere. */
const PILL_ROOM = 44;
const NEAR_END_PX = 60;
const LINE_HEIGHT = 23;
const PARAGRAPH_GAP = 12;
const LETTERS_A_LINE = 80;

/** So near the truth that the scroll bar doesn't jump as messages are drawn and measured. */
function estimateHeight(message: ChatUiMessage | undefined): number {
  if (!message) return LINE_HEIGHT;
  const heightOf = (line: string) =>
    line === '' ? PARAGRAPH_GAP : Math.ceil(line.length / LETTERS_A_LINE) * LINE_HEIGHT;
  const lines = getMessageText(message).split('\n');
  return lines.reduce((sum, line) => sum + heightOf(line), message.role === 'user' ? 16 : 40);
}

/**
 * The messages of a chat, of which only the last and those near the view exist. It stays at its end while the chat grows, until the
 * reader goes up; who comes back to the chat finds the place where they were.
 */
export function MessageLog({
  conversation,
  messages,
  children,
}: {
  conversation: Conversation;
  messages: readonly ChatUiMessage[];
  children: (message: ChatUiMessage, index: number) => ReactNode;
}) {
  const { t } = useTranslation('chat');
  const scroller = useRef<HTMLDivElement>(null);
  const isRecordingElsewhere = useIsRecordingElsewhere();
  const { view } = conversation;
  const [isAtEnd, setAtEnd] = useState(view.offset === undefined);
  const getItemKey = useCallback((index: number) => messages[index]?.id ?? index, [messages]);
  const estimateSize = useCallback((index: number) => estimateHeight(messages[index]), [messages]);
  // The last answer may wait for a key that is half typed, or for a sign-in in the browser.
  const rangeExtractor = useCallback(
    (range: Range) => {
      const shown = defaultRangeExtractor(range);
      const last = range.count - 1;
      return conversation.isAnswering || shown.at(-1) === last ? shown : [...shown, last];
    },
    [conversation],
  );
  const virtualizer = useVirtualizer<HTMLDivElement, HTMLDivElement>({
    count: messages.length,
    getScrollElement: () => scroller.current,
    getItemKey,
    estimateSize,
    overscan: OVERSCAN,
    rangeExtractor,
    gap: GAP,
    paddingStart: GAP,
    paddingEnd: isRecordingElsewhere ? GAP + PILL_ROOM : GAP,
    anchorTo: 'end',
    followOnAppend: true,
    scrollEndThreshold: NEAR_END_PX,
    initialMeasurementsCache: view.measurements,
    ...(view.offset !== undefined && { initialOffset: view.offset }),
    onChange: (list) => setAtEnd(list.isAtEnd(NEAR_END_PX)),
  });

  useLayoutEffect(() => {
    if (view.offset === undefined) virtualizer.scrollToEnd({ behavior: 'instant' });
    return () => {
      view.measurements = virtualizer.measurementsCache;
      view.offset = virtualizer.isAtEnd(NEAR_END_PX) ? undefined : (virtualizer.scrollOffset ?? undefined);
    };
  }, [virtualizer, view]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever there may be a new question
  useLayoutEffect(() => {
    if (!view.hasAsked) return;
    view.hasAsked = false;
    virtualizer.scrollToEnd({ behavior: 'instant' });
  }, [virtualizer, view, messages.length]);

  return (
    <div className="relative min-h-0 flex-1">
      <div
        ref={scroller}
        role="log"
        // An answer isn't read out letter by letter as it is written.
        aria-live="off"
        className="h-full overflow-y-auto px-4 [overflow-anchor:none] [scrollbar-gutter:stable_both-edges]"
      >
        <div className="relative mx-auto w-full max-w-3xl" style={{ height: virtualizer.getTotalSize() }}>
          {virtualizer.getVirtualItems().map(({ index, key, start }) => {
            const message = messages[index];
            return (
              message && (
                <div
                  key={key}
                  ref={virtualizer.measureElement}
                  data-index={index}
                  className="absolute inset-x-0 top-0"
                  style={{ transform: `translateY(${start}px)` }}
                >
                  <MessageChoices value={view.choicesOf(message.id)}>
                    {children(message, index)}
                  </MessageChoices>
                </div>
              )
            );
          })}
        </div>
      </div>
      {!isAtEnd && (
        <Button
          size="icon"
          variant="outline"
          aria-label={t('scrollToLatest')}
          className="-translate-x-1/2 absolute bottom-3 left-1/2 size-8 rounded-full shadow-sm"
          onClick={() => virtualizer.scrollToEnd({ behavior: 'smooth' })}
        >
          <ArrowDown aria-hidden />
        </Button>
      )}
    </div>
  );
}
