/*
 * Shares one state of speech recognition and its latest error with the components beneath the
 * provider. Two sources write the same state, and the last to arrive wins: the recording's phase,
 * translated through STATES, and the state that diarization reports itself. The current phase is
 * also asked for once at mount, since the events tell only of changes.
 */
import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import type { PipelineState, RecordingLifecyclePhase } from '#shared/recording/recording-status.ts';

export interface DiarizationContext {
  pipelineState: PipelineState;
  /** The latest failure since speech recognition was last idle. */
  pipelineError: string | null;
}

const Context = createContext<DiarizationContext | undefined>(undefined);

export function usePipelineState(): DiarizationContext {
  const context = useContext(Context);
  if (!context) throw new Error('usePipelineState must be used within a PipelineStateProvider');
  return context;
}

/**
 * The Record type demands an entry for each phase, so a new phase doesn't compile until it has a
 * state here.
 */
const STATES: Readonly<Record<RecordingLifecyclePhase, PipelineState>> = {
  idle: 'idle',
  starting: 'loading',
  recording: 'recording',
  stopping: 'finalizing',
};

/** What speech recognition does just now. */
export function PipelineStateProvider({ children }: { children: ReactNode }) {
  const [pipelineState, setState] = useState<PipelineState>('idle');
  const [pipelineError, setError] = useState<string | null>(null);

  useEffect(() => {
    let isGone = false;
    const apply = (state: PipelineState) => {
      setState(state);
      // An error outlasts the moves between the other states and goes only with idle.
      if (state === 'idle') setError(null);
    };
    const stops = [
      api.transcription.onRecordingStatusChanged(({ phase }) => apply(STATES[phase])),
      api.diarization.onDiarizationStateChange(apply),
      api.diarization.onDiarizationError(setError),
    ];
    // Asked after the subscriptions are made, so that no change falls between the two.
    api.transcription
      .getRecordingStatus()
      .then(({ phase }) => {
        // The answer may come after the unmount, when the subscriptions have already been stopped.
        if (!isGone) apply(STATES[phase]);
      })
      .catch((error) => console.error('[PipelineState] Failed to hydrate state:', error));
    return () => {
      isGone = true;
      for (const stop of stops) stop();
    };
  }, []);

  const context = useMemo(() => ({ pipelineState, pipelineError }), [pipelineState, pipelineError]);
  return <Context.Provider value={context}>{children}</Context.Provider>;
}
