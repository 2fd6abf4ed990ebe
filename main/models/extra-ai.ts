import { settingsStorage } from '#main/foundation/settings/store.ts';
import { CodedError, hasCode } from '#shared/coded-error.ts';
import { isExtraAiOff } from '#shared/models/model-catalog.ts';
import type { NormalizedOrvoLanguageModel } from './normalized-model.ts';
import { orvoProvider } from './provider.ts';

/** The language model for small tasks beside the main work: translations, titles. The user may do without them. */

export const isExtraAiDisabledError = (error: unknown) => hasCode(error, 'EXTRA_AI_DISABLED');

export function getExtraAiModel(): NormalizedOrvoLanguageModel {
  const modelId = settingsStorage.get('modelPreferences', 'extra.modelId');
  if (isExtraAiOff(modelId)) throw new CodedError('EXTRA_AI_DISABLED', 'Extra AI is turned off');
  return orvoProvider.languageModel(modelId);
}
