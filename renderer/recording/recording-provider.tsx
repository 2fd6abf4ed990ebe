/*
 * Holds whether a recording runs and whether somebody speaks, and passes on the fast stream of
 * speech probabilities and audio levels. The slow facts are React state and redraw their readers.
 * The fast ones go through feeds that call their subscribers directly, so a meter can follow them
 * without the context changing. Audio levels arrive from the bridge by themselves, whereas
 * probabilities have to be handed in through the setters.
 */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { api } from '#bridge/client/window.ts';
import type { AudioLevelEvent } from '#bridge/contract/transcription.ts';
import type { Stop } from '#shared/emitter.ts';

/** From this probability on, somebody is speaking. */
const SPEECH_PROBABILITY = 0.5;

export interface RecordingContext {
  isRecording: boolean;
  /**
   * Only notes the fact for the readers of this context; it starts or stops nothing.
   */
  setIsRecording(isRecording: boolean): void;
  isSpeechDetected: boolean;
  /**
   * Goes through the probability as 1 or 0, so subscribers to the probability hear it too.
   */
  setIsSpeechDetected(isSpeech: boolean): void;
  setSpeechProbability(probability: number): void;
  /** Each subscription hears the latest value at once. */
  subscribeToSpeechDetection(listener: (isSpeech: boolean) => void): Stop;
  subscribeToSpeechProbability(listener: (probability: number) => void): Stop;
  subscribeToAudioLevel(listener: (level: AudioLevelEvent) => void): Stop;
}

const Context = createContext<RecordingContext | undefined>(undefined);

export function useRecordingContext(): RecordingContext {
  const context = useContext(Context);
  if (!context) throw new Error('useRecordingContext must be used within a RecordingProvider');
  return context;
}

/** A value that meters follow several times a second without anything else being drawn again. */
function createFeed<T>(initial: T) {
  const listeners = new Set<(value: T) => void>();
  let latest = initial;
  return {
    send(value: T) {
      latest = value;
      for (const listener of listeners) listener(value);
    },
    subscribe(listener: (value: T) => void): Stop {
      // A listener of its own, so that one function can subscribe twice.
      const own = (value: T) => listener(value);
      listeners.add(own);
      listener(latest);
      return () => listeners.delete(own);
    },
  };
}

export function RecordingProvider({ children }: { children: ReactNode }) {
  const [isRecording, setIsRecording] = useState(false);
  const [isSpeechDetected, setDetected] = useState(false);
  // useRef keeps the pair from the first render and ignores those made later, so subscriptions
  // outlast redraws.
  const feeds = useRef({
    probability: createFeed(0),
    level: createFeed<AudioLevelEvent>({ level: 0, isSpeech: false }),
  }).current;

  // send uses no `this`, so it can be handed over alone. The returned function ends the
  // subscription at unmount.
  useEffect(() => api.transcription.onAudioLevel(feeds.level.send), [feeds]);

  const setSpeechProbability = useCallback(
    (probability: number) => {
      feeds.probability.send(probability);
      // The state changes only when the threshold is crossed: from 0.2 to 0.4 it stays false, and
      // 0.5 itself already counts as speech.
      setDetected(probability >= SPEECH_PROBABILITY);
    },
    [feeds],
  );

  const context = useMemo<RecordingContext>(
    () => ({
      isRecording,
      setIsRecording,
      isSpeechDetected,
      setIsSpeechDetected: (isSpeech) => setSpeechProbability(isSpeech ? 1 : 0),
      setSpeechProbability,
      // Called for each probability sent, not only when the answer changes: 0.6 and then 0.7 gives
      // true twice.
      subscribeToSpeechDetection: (listener) =>
        feeds.probability.subscribe((probability) => listener(probability >= SPEECH_PROBABILITY)),
      subscribeToSpeechProbability: feeds.probability.subscribe,
      subscribeToAudioLevel: feeds.level.subscribe,
    }),
    [isRecording, isSpeechDetected, setSpeechProbability, feeds],
  );
  return <Context.Provider value={context}>{children}</Context.Provider>;
}
