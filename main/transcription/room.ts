import type { Core, Room } from '#main/foundation/room.ts';
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import { getRecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import { setupSpeechInputHandlers } from './dictation/speech-input-operations.ts';
import {
  configureTranscriptGapFill,
  forgetSignInWaits,
  interruptTranscriptGapFill,
  setupTranscriptGapHandlers,
} from './gaps/gap-requests.ts';
import { endBackgroundJob } from './jobs/background-job.ts';
import { setupKeywordHandlers } from './keyword-operations.ts';
import { setupInstagramHandlers, setupYoutubeHandlers } from './links/operations.ts';
import { setupMigrationHandlers } from './migration/operations.ts';
import { setupBackgroundTranscriptionHandlers } from './saved-transcripts.ts';
import { TRANSCRIPTION_CONTEXT_SETTINGS, YT_DLP_SETTINGS } from './settings.ts';

export const transcription: Room = {
  name: 'transcription',
  settings: [TRANSCRIPTION_CONTEXT_SETTINGS, YT_DLP_SETTINGS],
  open({ accounts, desktop }) {
    configureTranscriptGapFill({
      selectedAccountId: () => accounts.selectedUserId,
      runSelected: (work) => accounts.runSelected(work),
      isRecording: () => getRecordingOrchestrator().isRecording,
      isOnline: () => desktop.system.isOnline(),
    });
    accounts.onSelected(() => void interruptTranscriptGapFill());
  },
  operations(core) {
    setupKeywordHandlers(core);
    setupBackgroundTranscriptionHandlers();
    setupYoutubeHandlers();
    setupInstagramHandlers(core);
    setupMigrationHandlers(core);
    setupSpeechInputHandlers();
    setupTranscriptGapHandlers();
  },
  services: [
    {
      name: 'dictation',
      moment: 'withWindow',
      async start({ desktop, shortcutPause, shutdown }) {
        const { startDictation } = await import('./dictation/start-dictation.ts');
        const dictation = startDictation({ desktop, pause: shortcutPause });
        shutdown.add('dictation', () => dictation.stop());
      },
    },
  ],
  finishLeftWork: [forgetSignInWaits, tellOfInterruptedImports],
  endLongWork: endBackgroundJob,
};

async function tellOfInterruptedImports({ program, mainWindow }: Core): Promise<void> {
  const { finishInterruptedImports } = await import('./imports/interrupted-import.ts');
  const names = await finishInterruptedImports();
  if (names.length === 0) return;
  const { troubleTexts } = await import('#resources/texts/trouble.ts');
  const { interruptedImport } = troubleTexts[getSupportedUserLanguage(program)];
  const notice = interruptedImport.replace('{{name}}', () => nameFiles(names));
  mainWindow.tell('app:notice', notice);
}

/** As many as can be read before the notice goes. */
function nameFiles(names: readonly string[]): string {
  const others = names.length - 3;
  return names.slice(0, 3).join(', ') + (others > 0 ? ` (+${others})` : '');
}
