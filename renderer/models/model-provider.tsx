/*
 * Tells the components below it which models there are and which of them are installed on this
 * device. One query reads the catalogue and asks about each model; it runs again when a download
 * completes, when a model is reported damaged, or when a component asks for it. Components reach
 * the result through the hook, either as it was last read or, with `requireModelType`, after a new
 * read.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import { createContext, type ReactNode, useCallback, useContext, useEffect, useMemo } from 'react';
import { api } from '#bridge/client/window.ts';
import type { ModelInfo } from '#bridge/contract/speech.ts';

interface ModelState {
  models: ModelInfo[];
  /** By model id. */
  installedModels: Record<string, boolean>;
}

export interface ModelContext extends ModelState {
  refreshModelStatus(): Promise<ModelState | undefined>;
  isModelTypeInstalled(type: string): boolean;
  /** Answers from a fresh look. */
  requireModelType(type: string): Promise<boolean>;
}

const Context = createContext<ModelContext | undefined>(undefined);

export function useModelAvailability(): ModelContext {
  const context = useContext(Context);
  if (!context) throw new Error('useModelAvailability must be used within a ModelProvider');
  return context;
}

/** "stt" takes both halves of a model that comes in two: "stt-encoder" and "stt-decoder". */
function isTypeInstalled({ models, installedModels }: ModelState, type: string): boolean {
  // The hyphen keeps out types that merely begin alike: "stt" matches "stt-encoder" but wouldn't
  // match "stt2".
  const ofType = models.filter((model) => model.type === type || model.type.startsWith(`${type}-`));
  // `every` is true for an empty list, so without the length check a type that no model has would
  // count as installed.
  return ofType.length > 0 && ofType.every((model) => installedModels[model.id]);
}

const NO_MODELS: ModelState = { models: [], installedModels: {} };

const modelsRead = queryOptions({
  queryKey: ['models'],
  async queryFn(): Promise<ModelState> {
    const { models } = await api.models.getCatalogue();
    const installed = await Promise.all(
      models.map(async (model): Promise<[string, boolean]> => {
        // A check that fails counts as not installed. Uncaught, it would reject `Promise.all` and
        // lose the answers for the other models.
        try {
          return [model.id, await api.models.isInstalled(model.id)];
        } catch (error) {
          console.error(`Failed to check model installation for ${model.id}`, error);
          return [model.id, false];
        }
      }),
    );
    return { models, installedModels: Object.fromEntries(installed) };
  },
  meta: { failure: 'Failed to refresh model statuses:' },
});

export function ModelProvider({ children }: { children: ReactNode }) {
  const { data: state = NO_MODELS, refetch } = useQuery(modelsRead);

  const refreshModelStatus = useCallback(async () => {
    const { data, isError } = await refetch();
    // After a failed refetch `data` can still hold the earlier result, which must not pass for a
    // fresh one.
    return isError ? undefined : data;
  }, [refetch]);
  // `onDownloadCompleted` returns its own unsubscribe function, which the effect hands to React as
  // cleanup.
  useEffect(() => api.models.onDownloadCompleted(() => void refetch()), [refetch]);
  useEffect(() => api.models.onDamaged(() => void refetch()), [refetch]);

  const context = useMemo<ModelContext>(
    () => ({
      ...state,
      refreshModelStatus,
      isModelTypeInstalled: (type) => isTypeInstalled(state, type),
      requireModelType: async (type) => {
        // Uses what the refetch returns, since `state` in this closure is still that of the last
        // render. A failed read answers false.
        const fresh = await refreshModelStatus();
        return fresh ? isTypeInstalled(fresh, type) : false;
      },
    }),
    [state, refreshModelStatus],
  );
  return <Context.Provider value={context}>{children}</Context.Provider>;
}
