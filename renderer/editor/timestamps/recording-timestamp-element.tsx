import type { KeyboardEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { formatRecordingTimestamp, getRecordingTimestampMs } from '#shared/rich-text/recording-timestamp.ts';
import { seekTimelineTo } from '../recording-timeline.ts';
import type { ElementViewProps } from '../views/element-view.ts';

/** A chip with a time; choosing it plays the recording from there. */
export function RecordingTimestampElement({ element, attributes, children }: ElementViewProps) {
  const { t } = useTranslation('transcript');
  const ms = getRecordingTimestampMs(element);
  const time = formatRecordingTimestamp(ms);
  const label = t('jumpToTimestamp', { time });
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    event.stopPropagation();
    seekTimelineTo(ms);
  };
  return (
    <span {...attributes} className="inline align-baseline">
      {/* biome-ignore lint/a11y/useSemanticElements: a real button would take the caret out of the line */}
      <span
        aria-label={label}
        className="cursor-pointer rounded bg-primary/10 px-1.5 py-0.5 font-mono text-[0.85em] text-primary tabular-nums outline-none select-none hover:bg-primary/20 focus-visible:ring-2 focus-visible:ring-ring"
        contentEditable={false}
        data-timestamp
        draggable={false}
        onClick={(event) => {
          // The editor would put the caret into the chip, where nothing can be typed.
          event.stopPropagation();
          seekTimelineTo(ms);
        }}
        onKeyDown={onKeyDown}
        // Whoever plays a moment goes on writing where they were.
        onMouseDown={(event) => event.preventDefault()}
        role="button"
        tabIndex={0}
        title={label}
      >
        {time}
      </span>
      {children}
    </span>
  );
}
