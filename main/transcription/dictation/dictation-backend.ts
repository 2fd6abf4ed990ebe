import { currentAccount } from '#main/accounts/current-account.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import {
  type CloudTranscriptionProvider,
  isCloudTranscriptionOnly,
  resolveCloudTranscriptionProvider,
} from '#main/speech/transcription-mode.ts';
import type { Settings } from '#shared/settings.ts';

/** Who writes down what is dictated: this device only where the user has said so, or where nobody else would. */
export function resolveQuickTranscribeBackend(
  { onDevice }: Settings['quickTranscribe'] = settingsStorage.get('settings', 'quickTranscribe'),
): 'onDevice' | CloudTranscriptionProvider {
  const provider = resolveCloudTranscriptionProvider();
  if (isCloudTranscriptionOnly()) return provider;
  // Whoever signs out goes on dictating, and Orvo's service listens to accounts alone.
  const isRefused = provider === 'orvo' && currentAccount() === null;
  return onDevice === true || isRefused ? 'onDevice' : provider;
}
