/*
 * Draws a speaker's name as a button that opens the rename popover, coloured with the speaker's
 * tint. On the speaker's first row it adds what voice recognition knows: an icon for an automatic
 * match, and a dashed chip with a suggested profile to accept or dismiss. It keeps no state; the
 * view object brings the data and the calls that change it.
 */
import { AudioLines, Check, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { SpeakerRecognitionState } from '#bridge/contract/speaker-profiles.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { ToolButton } from '#renderer/kit/tool-button.tsx';
import { parseSpeakerIndex } from '#shared/transcript/speakers.ts';
import type { SpeakerTint } from './speaker-color.ts';
import { SpeakerRenamePopover } from './speaker-rename-popover.tsx';
import type { SpeakerRecognition } from './use-speaker-recognition.ts';

/** A speaker as all their rows show them; the same object while nothing about them changes. */
export interface SpeakerView {
  id: string;
  noteId: string | null;
  /**
   * Undefined for a speaker without a name of their own, who then gets a numbered label.
   */
  customName: string | undefined;
  tint: SpeakerTint;
  /** They speak here for the first time: here their voice's marks stand. */
  isFirst: boolean;
  suggestion: SpeakerRecognitionState['suggestions'][number] | undefined;
  isAutoRecognized: boolean;
  rename(speakerId: string, name: string | null): Promise<void>;
  /**
   * Only the calls, since the suggestion and the automatic match stand in the fields above.
   */
  recognition: Pick<SpeakerRecognition, 'accept' | 'dismiss' | 'refresh'>;
}

/**
 * An icon without a size- class of its own is drawn at size-3 here.
 */
const CHIP_BUTTON = "size-5 rounded-full [&_svg:not([class*='size-'])]:size-3";

/** Who speaks; a press names them. */
export function SpeakerName({ speaker }: { speaker: SpeakerView }) {
  const { t } = useTranslation('transcript');
  const { id, customName, isFirst, suggestion, recognition, isAutoRecognized } = speaker;
  // Indexes start at 0 and labels at 1, so index 0 is shown as number 1. Only a missing name falls
  // back to this; an empty one would be shown as it is.
  const name = customName ?? t('speaker', { number: parseSpeakerIndex(id) + 1 });
  // Click handlers don't wait for a promise, so a failure is caught here; otherwise it would be an
  // unhandled rejection and the user would see nothing.
  const orTell = (work: Promise<void>) =>
    void work.catch((error) => {
      console.error('[TranscriptView] Failed to name a speaker:', error);
      showErrorToast(t('speakerRenameFailed'));
    });
  return (
    <>
      <SpeakerRenamePopover
        speakerId={id}
        customName={customName}
        noteId={speaker.noteId}
        suggestion={suggestion}
        onRename={speaker.rename}
        onRecognitionChanged={() => void recognition.refresh()}
      >
        <button
          type="button"
          title={t('renameSpeaker')}
          className={cn(
            '-mx-1 flex min-w-0 items-center gap-1.5 rounded-md px-1 font-semibold text-[13px] outline-none hover:bg-foreground/6 focus-visible:ring-2 focus-visible:ring-ring',
            // The suggestion is cut first.
            isFirst && suggestion && 'max-w-1/2 shrink-0',
          )}
          style={{ color: speaker.tint.color }}
        >
          <span className="truncate">{name}</span>
        </button>
      </SpeakerRenamePopover>
      {isFirst && isAutoRecognized && (
        <AudioLines
          role="img"
          aria-label={t('speakerAutoRecognized')}
          className="size-3.5 shrink-0 text-muted-foreground"
        >
          <title>{t('speakerAutoRecognizedTooltip')}</title>
        </AudioLines>
      )}
      {isFirst && suggestion && (
        <span className="flex min-w-0 items-center rounded-full border border-dashed pl-2 text-muted-foreground text-xs">
          <span className="truncate" title={t('speakerSuggestionChip')}>
            {suggestion.profileName}?
          </span>
          <ToolButton
            label={t('speakerSuggestionAccept')}
            className={CHIP_BUTTON}
            onClick={() => orTell(recognition.accept(id, suggestion.profileId))}
          >
            <Check aria-hidden />
          </ToolButton>
          <ToolButton
            label={t('speakerSuggestionDismiss')}
            className={CHIP_BUTTON}
            onClick={() => orTell(recognition.dismiss(id))}
          >
            <X aria-hidden />
          </ToolButton>
        </span>
      )}
    </>
  );
}
