import { useTranslation } from 'react-i18next';
import type { MeetingNotesStatus } from '#shared/notes/meeting-notes.ts';
import { ShinyText } from './shiny-text.tsx';

export const PHASE_LABEL_KEYS = {
  idle: 'aiPhaseWaiting',
  reading: 'aiPhaseReading',
  thinking: 'aiPhaseThinking',
  writing: 'aiPhaseWriting',
} as const;

export type AgentPhase = keyof typeof PHASE_LABEL_KEYS;

/** Of the others there is nothing to tell. */
export function isVisiblePhase(phase: MeetingNotesStatus): phase is AgentPhase {
  return phase in PHASE_LABEL_KEYS;
}

export function AgentPhaseIndicator({ phase }: { phase: MeetingNotesStatus }) {
  const { t } = useTranslation('slideViewer');
  if (!isVisiblePhase(phase)) return null;
  const label = t(PHASE_LABEL_KEYS[phase]);
  return (
    // Made anew for each phase: only what appears is read out.
    <span key={phase} role="status" aria-live="polite" className="whitespace-nowrap text-muted-foreground">
      {phase === 'idle' ? label : <ShinyText text={label} speed={1.5} />}
    </span>
  );
}
