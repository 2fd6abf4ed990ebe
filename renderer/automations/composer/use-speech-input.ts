import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import type { SpeechInputUpdate } from '#shared/speech-input.ts';

type Phase = 'idle' | 'starting' | 'listening' | 'finishing';

export interface SpeechInput {
  isAvailable: boolean;
  phase: Phase;
  error: 'mic' | 'failed' | undefined;
  start(): void;
  /** The words that were said last still come. */
  finish(): void;
}

/** Fills a field by voice: `onText` gets all that was heard so far. */
export function useSpeechInput(onText: (text: string, isFinal: boolean) => void): SpeechInput {
  const [isAvailable, setAvailable] = useState(false);
  const [phase, setPhase] = useState<Phase>('idle');
  const [error, setError] = useState<SpeechInput['error']>();
  /** As it is right now: words may come before the last change was drawn. */
  const now = useRef<Phase>('idle');
  const enter = (next: Phase) => {
    now.current = next;
    setPhase(next);
  };

  const hear = useEffectEvent((update: SpeechInputUpdate) => {
    // Another field of this window may be listening.
    if (now.current === 'idle') return;
    if (update.kind !== 'text') enter('idle');
    if (update.kind === 'error') setError(update.reason);
    else onText(update.text, update.kind === 'done');
  });
  useEffect(() => {
    let isGone = false;
    api.speechInput.isAvailable().then(
      (answer) => !isGone && setAvailable(answer),
      (failure) => console.error('Whether a request can be spoken is not known:', failure),
    );
    const stop = api.speechInput.onUpdate((update) => hear(update));
    return () => {
      isGone = true;
      stop();
      if (now.current === 'idle') return;
      now.current = 'idle';
      api.speechInput.cancel().catch(() => {}); // It ends by itself, too.
    };
  }, []);

  const fail = (failure: unknown) => {
    console.error('Listening to a request failed:', failure);
    if (now.current === 'idle') return;
    enter('idle');
    setError('failed');
  };
  return {
    isAvailable,
    phase,
    error,
    start() {
      if (now.current !== 'idle') return;
      setError(undefined);
      enter('starting');
      api.speechInput.start().then(() => now.current === 'starting' && enter('listening'), fail);
    },
    finish() {
      if (now.current === 'idle') return;
      enter('finishing');
      api.speechInput.finish().catch(fail);
    },
  };
}
