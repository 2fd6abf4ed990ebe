import { type NamespaceOptions, settingsStorage } from '#main/foundation/settings/store.ts';
import type { PipelineLoadSentinel, SttSessionSentinel } from './pipeline/pipeline-safety.ts';

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    pipelineSafety: PipelineSafety;
  }
}

/** What was under way when the last run ended, and what the version named can't do on this machine. */
interface PipelineSafety {
  pipelineLoadInFlight: PipelineLoadSentinel | null;
  sttSessionInFlight: SttSessionSentinel | null;
  openvinoBlacklistedAtVersion: string | null;
  vulkanBlockedAtVersion: string | null;
}

export const PIPELINE_SAFETY: NamespaceOptions<'pipelineSafety'> = {
  name: 'pipelineSafety',
  isCoreOnly: true,
  defaults: {
    pipelineLoadInFlight: null,
    sttSessionInFlight: null,
    openvinoBlacklistedAtVersion: null,
    vulkanBlockedAtVersion: null,
  },
};

/** Speakers are told apart by default since a later version; whoever had it off before gets it once as well. */
export function turnDiarizationOnOnce(): void {
  if (settingsStorage.has('settings', 'diarizationDefaultOnMigrated')) return;
  settingsStorage.setAll('settings', {
    transcription: { ...settingsStorage.get('settings', 'transcription'), diarizationEnabled: true },
    diarizationDefaultOnMigrated: true,
  });
}

/** For machines on which no speech model runs. */
export function transcribeInCloudOnly(): void {
  if (!settingsStorage.get('settings', 'cloudTranscriptionEnabled')) {
    settingsStorage.set('settings', 'cloudTranscriptionEnabled', true);
  }
  if (!settingsStorage.get('settings', 'transcription.useTranscriptionApi')) {
    settingsStorage.set('settings', 'transcription.useTranscriptionApi', true);
  }
}
