import { useEffect, useRef, useState } from 'react';
import { useSpeechModel } from '#renderer/models/use-speech-model.ts';
import { machine } from '#renderer/recording/machine.ts';
import { PATIENCE_MS } from '../answer-in-time.ts';

type Phase = 'checking' | 'cloud' | 'installed' | 'idle' | 'downloading' | 'done' | 'error';

/** The large speech model on its way here, whoever began it. `progress` goes from 0 to 1. */
export function useSpeechModelDownload() {
  const { model, isKnown, download, forgetFailure } = useSpeechModel();
  /** Without a word of the download itself. */
  const [hasFailed, setHasFailed] = useState(false);
  const [hasWaited, setHasWaited] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setHasWaited(true), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);
  /** Whether there was a model to fetch when the step came. */
  const wasMissing = useRef(false);
  if (isKnown && !model?.isInstalled) wasMissing.current = true;

  const phase = ((): Phase => {
    if (machine.isCloudTranscriptionOnly) return 'cloud';
    if (!isKnown && !hasWaited) return 'checking';
    if (model?.isInstalled) return wasMissing.current ? 'done' : 'installed';
    if (model && model.progress !== null) return 'downloading';
    return hasFailed || model?.hasFailed ? 'error' : 'idle';
  })();
  return {
    phase,
    progress: (model?.progress ?? 0) / 100,
    size: model?.size ?? 0,
    download: async () => setHasFailed(!(await download())),
    retry() {
      setHasFailed(false);
      forgetFailure();
    },
  };
}
