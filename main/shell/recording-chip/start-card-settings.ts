/*
 * Supplies the settings that the start card displays and stores what the user changes there.
 * Reading depends on the card's state: before the start the stored settings count, afterwards the
 * recorder's status does. Both directions keep the rule that saving video implies system audio.
 */
import type { StartCardSettingChange } from '#bridge/contract/recording-chip.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { getRecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import type { StartCardSettings, StartCardView } from '#shared/recording/floating-windows.ts';
import { spokenLanguage } from '#shared/recording/transcription-settings.ts';

/** How the next recording will be made; once it has started, how it is made. */
export function readStartCardSettings(state: StartCardView['state']): StartCardSettings {
  const { lectureLanguage, mode, includesSystemAudio } = getRecordingOrchestrator().getStatus();
  // Until the recorder reports a language, a card that has left `configuring` still shows the
  // stored settings.
  if (state !== 'configuring' && lectureLanguage !== null) {
    return {
      lectureLanguage,
      diarization: mode === 'diarization',
      includeSystemAudio: includesSystemAudio,
      systemAudioLocked: false,
    };
  }
  const stored = settingsStorage.get('settings', 'transcription');
  // With `saveVideoRecording` true and `includeSystemAudio` false, system audio is shown as on and
  // locked. Diarization and system audio count as on when nothing is stored.
  return {
    lectureLanguage: spokenLanguage(stored.lectureLanguage, settingsStorage.get('settings', 'language')),
    diarization: stored.diarizationEnabled ?? true,
    includeSystemAudio: stored.saveVideoRecording || (stored.includeSystemAudio ?? true),
    systemAudioLocked: stored.saveVideoRecording ?? false,
  };
}

/** The user's settings themselves: what is changed on the card holds for later recordings, too. */
export function changeStartCardSetting(change: StartCardSettingChange): void {
  if (change.key === 'lectureLanguage') {
    settingsStorage.set('settings', 'transcription.lectureLanguage', change.value);
  } else if (change.key === 'diarization') {
    settingsStorage.set('settings', 'transcription.diarizationEnabled', change.value);
  } else if (!settingsStorage.get('settings', 'transcription.saveVideoRecording')) {
    // While video is saved the change is dropped, so the user's own choice survives for when the
    // lock is lifted.
    settingsStorage.set('settings', 'transcription.includeSystemAudio', change.value);
  }
}
