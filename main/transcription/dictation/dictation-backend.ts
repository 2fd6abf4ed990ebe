import { settingsStorage } from '#main/foundation/settings/store.ts';
import {
  type CloudTranscriptionProvider,
  isCloudTranscriptionOnly,
  resolveCloudTranscriptionProvider,
} from '#main/speech/transcription-mode.ts';
import type { Settings } from '#shared/settings.ts';

/** Who writes down what is dictated: this device only where the user has said so. */
export function resolveQuickTranscribeBackend(
  { onDevice }: Settings['quickTranscribe'] = settingsStorage.get('settings', 'quickTranscribe'),
): 'onDevice' | CloudTranscriptionProvider {
  return onDevice === true && !isCloudTranscriptionOnly() ? 'onDevice' : resolveCloudTranscriptionProvider();
}
