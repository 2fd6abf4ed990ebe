import { settingsStorage } from '#main/foundation/settings/store.ts';
import { isExtraAiOff } from '#shared/models/model-catalog.ts';
import type { NormalizedOrvoLanguageModel } from './normalized-model.ts';
import { orvoProvider } from './provider.ts';

/** The language model for small tasks beside the main work: translations, titles. The user may do without them. */

class ExtraAiDisabledError extends Error {
  override readonly name = 'ExtraAiDisabledError';
}

export const isExtraAiDisabledError = (error: unknown) => error instanceof ExtraAiDisabledError;

export function getExtraAiModel(): NormalizedOrvoLanguageModel {
  const modelId = settingsStorage.get('modelPreferences', 'extra.modelId');
  if (isExtraAiOff(modelId)) throw new ExtraAiDisabledError('Extra AI is turned off');
  return orvoProvider.languageModel(modelId);
}
