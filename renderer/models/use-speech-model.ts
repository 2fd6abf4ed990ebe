import { queryOptions, useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { api } from '#bridge/client/window.ts';
import { changeAnswer, reads } from '#renderer/foundation/reads/reads.ts';

interface SpeechModel {
  id: string;
  /** Bytes; 0 where nobody knows. */
  size: number;
  /** Until then the program's own, smaller one takes its place. */
  isInstalled: boolean;
  /** Percent of a download, whoever began it; null while there is none. */
  progress: number | null;
  /** The last download, whoever began it. */
  hasFailed: boolean;
}

const speechModelRead = queryOptions({
  queryKey: ['speechModel'],
  async queryFn(): Promise<SpeechModel | null> {
    const [{ models }, downloads] = await Promise.all([api.models.getCatalogue(), api.models.getDownloads()]);
    const model = models.find(({ type }) => type === 'stt');
    if (!model) return null;
    const { id, size = 0 } = model;
    const progress = downloads.find(({ modelId }) => modelId === id)?.progress ?? null;
    return { id, size, isInstalled: await api.models.isInstalled(id), progress, hasFailed: false };
  },
  // Between two visits nobody listens to the downloads.
  staleTime: 0,
  meta: { failure: '[Models] The speech model could not be looked up:' },
});

/** The large speech model, which has to be downloaded; null where there is none, and until it is looked up. */
export function useSpeechModel() {
  const { data: model = null, isPending } = useQuery(speechModelRead, reads);

  useEffect(() => {
    const change = (modelId: string, change: Partial<SpeechModel>) =>
      changeAnswer(speechModelRead, (held) => (held?.id === modelId ? { ...held, ...change } : held));
    const stops = [
      api.models.onDownloadStarted(({ modelId }) => change(modelId, { progress: 0, hasFailed: false })),
      api.models.onDownloadProgress(({ modelId, progress }) => change(modelId, { progress })),
      api.models.onDownloadFailed(({ modelId }) => change(modelId, { progress: null, hasFailed: true })),
      api.models.onDownloadCompleted(({ modelId }) => change(modelId, { progress: null, isInstalled: true })),
      api.models.onDamaged(({ modelId }) => change(modelId, { isInstalled: false })),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, []);

  /** How it goes shows in the model; false when there is none. */
  const download = async (): Promise<boolean> => {
    try {
      // The first look may have failed.
      const wanted = model ?? (await reads.fetchQuery(speechModelRead));
      if (!wanted) return false;
      await api.models.runMigration({ id: wanted.id });
      return true;
    } catch (error) {
      console.error('[Models] The speech model could not be downloaded:', error);
      return false;
    }
  };
  const forgetFailure = () => changeAnswer(speechModelRead, (held) => held && { ...held, hasFailed: false });
  return { model, isKnown: !isPending, download, forgetFailure };
}
