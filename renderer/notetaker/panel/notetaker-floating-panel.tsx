/*
 * Chooses what floats over a note: nothing, a small card to switch the AI on, or the full card
 * with phase, review actions and settings. The choice follows from the props alone, and every
 * press goes back to the parent through the callbacks.
 */
import type { ReactNode } from 'react';
import { Separator } from '#renderer/kit/separator.tsx';
import type { MeetingNotesStatus } from '#shared/notes/meeting-notes.ts';
import { AgentPhaseIndicator } from './agent-phase.tsx';
import {
  NotetakerOffButton,
  NotetakerReviewActions,
  NotetakerToggleChip,
  ReviewModeMenu,
} from './notetaker-controls.tsx';

interface NotetakerFloatingPanelProps {
  agentPhase: MeetingNotesStatus;
  isAutoFillEnabled: boolean;
  isRecording: boolean;
  reviewMode: boolean;
  pendingSuggestionCount: number;
  onToggleAutoFill: (enabled: boolean) => void;
  onReviewModeChange: (enabled: boolean) => void;
  onAcceptAll: () => void;
  onRejectAll: () => void;
  modelSelector: ReactNode;
}

/**
 * Shared by both layouts. The card takes clicks itself even where a parent lets them through.
 */
const CARD = 'pointer-events-auto flex items-center gap-1 rounded-3xl bg-popover p-1 text-sm shadow-overlay';

/** Over a note while it is recorded, and for as long as the AI's edits wait for the user's word. */
export function NotetakerFloatingPanel({
  agentPhase,
  isAutoFillEnabled,
  isRecording,
  reviewMode,
  pendingSuggestionCount,
  onToggleAutoFill,
  onReviewModeChange,
  onAcceptAll,
  onRejectAll,
  modelSelector,
}: NotetakerFloatingPanelProps) {
  const hasPendingReview = pendingSuggestionCount > 0;
  // Pending suggestions outrank everything else. With 2 pending and no recording the full card
  // shows; with 0 pending it takes both recording and auto-fill; recording alone gives the small
  // card, and neither gives nothing.
  if (!hasPendingReview && !(isRecording && isAutoFillEnabled)) {
    if (!isRecording) return null;
    return (
      <div className={CARD}>
        {modelSelector}
        <NotetakerToggleChip enabled={isAutoFillEnabled} onToggle={onToggleAutoFill} />
      </div>
    );
  }
  // With auto-fill off but suggestions pending, the review actions stay while the mode menu and
  // off button go. The phase box hides itself when the indicator renders nothing.
  return (
    // In a narrow panel it takes several lines.
    <div className={`${CARD} max-w-full flex-wrap justify-end`}>
      {/* As wide for every word, so that the buttons stay where they are. */}
      <div className="min-w-26 flex-1 px-3 empty:hidden">
        <AgentPhaseIndicator phase={agentPhase} />
      </div>
      {modelSelector}
      {hasPendingReview && (
        <NotetakerReviewActions
          suggestionCount={pendingSuggestionCount}
          onAcceptAll={onAcceptAll}
          onRejectAll={onRejectAll}
        />
      )}
      {isAutoFillEnabled && (
        <div className="flex items-center gap-1">
          {hasPendingReview && (
            <Separator orientation="vertical" className="mx-1 data-[orientation=vertical]:h-5" />
          )}
          <ReviewModeMenu reviewMode={reviewMode} onReviewModeChange={onReviewModeChange} />
          <NotetakerOffButton onTurnOff={() => onToggleAutoFill(false)} />
        </div>
      )}
    </div>
  );
}
