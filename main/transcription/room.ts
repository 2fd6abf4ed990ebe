/*
 * Connects transcription to the rest of the program: its settings, its handlers for the window,
 * the dictation service and the work left over from an earlier run. `open` subscribes to events of
 * recordings and imports and turns them into notices, which all pass through `tell`. Several
 * modules are loaded only when they are needed.
 */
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
import { firstParts } from './imports/first-parts.ts';
import { endBackgroundJob } from './jobs/background-job.ts';
import { setupKeywordHandlers } from './keyword-operations.ts';
import { setupInstagramHandlers, setupYoutubeHandlers } from './links/operations.ts';
import { setupMigrationHandlers } from './migration/operations.ts';
import { recordings } from './recorded-note.ts';
import { setupBackgroundTranscriptionHandlers } from './saved-transcripts.ts';
import { TRANSCRIPTION_CONTEXT_SETTINGS, YT_DLP_SETTINGS } from './settings.ts';

export const transcription: Room = {
  name: 'transcription',
  settings: [TRANSCRIPTION_CONTEXT_SETTINGS, YT_DLP_SETTINGS],
  open(core) {
    const { accounts, desktop } = core;
    // Listeners are called without anyone waiting for them, so `void` marks the promise as dropped
    // on purpose.
    firstParts.on('kept', (name) => void tellOfFiles(core, 'keptFirstPart', [name]));
    recordings.on('noteLost', () => void tell(core, 'recordingWithoutNote'));
    recordings.on('gaveWay', () => void tell(core, 'recordedElsewhere'));
    // These are functions and not values, because account, recording and connection change while
    // the program runs and have to be asked for anew each time.
    configureTranscriptGapFill({
      selectedAccountId: () => accounts.selectedUserId,
      runSelected: (work) => accounts.runSelected(work),
      isRecording: () => getRecordingOrchestrator().isRecording,
      isOnline: () => desktop.system.isOnline(),
    });
    // Work on gaps belongs to the account it began in, so choosing another one interrupts it.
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
      // Dictation is stopped through `shutdown`, so it has to be registered there as soon as it
      // has started.
      async start({ desktop, shortcutPause, shutdown }) {
        const { startDictation } = await import('./dictation/start-dictation.ts');
        const dictation = startDictation({ desktop, pause: shortcutPause });
        shutdown.add('dictation', () => dictation.stop());
      },
    },
  ],
  finishLeftWork: [forgetSignInWaits, tellOfInterruptedImports, tellOfBrokenOffImport],
  endLongWork: endBackgroundJob,
};

/**
 * An interrupted import can leave two kinds of files, and each kind that has any gets a notice of
 * its own.
 */
async function tellOfInterruptedImports(core: Core): Promise<void> {
  const { finishInterruptedImports } = await import('./imports/interrupted-import.ts');
  const { names, kept } = await finishInterruptedImports();
  if (names.length > 0) await tellOfFiles(core, 'interruptedImport', names);
  if (kept.length > 0) await tellOfFiles(core, 'keptFirstPart', kept);
}

/**
 * brokenOffImport marks the import as told before it answers, so the notice comes once and not at
 * each start. It writes no notes itself: those follow when the user imports the same files again.
 */
async function tellOfBrokenOffImport(core: Core): Promise<void> {
  const { brokenOffImport } = await import('./migration/unfinished-import.ts');
  const names = await brokenOffImport();
  if (names.length > 0) await tellOfFiles(core, 'interruptedNotes', names);
}

type FilesNotice = 'interruptedImport' | 'interruptedNotes' | 'keptFirstPart';

const tellOfFiles = (core: Core, what: FilesNotice, names: readonly string[]) =>
  tell(core, what, nameFiles(names));

async function tell(
  { program, mainWindow }: Core,
  what: FilesNotice | 'recordingWithoutNote' | 'recordedElsewhere',
  name = '',
): Promise<void> {
  const { troubleTexts } = await import('#resources/texts/trouble.ts');
  // The language is looked up for each notice, so a change of it counts from the next one on.
  const text = troubleTexts[getSupportedUserLanguage(program)][what];
  // The name is put in by a function because `replace` gives signs like "$&" in a plain string a
  // meaning of their own, and names of files may contain them.
  mainWindow.tell(
    'app:notice',
    text.replace('{{name}}', () => name),
  );
}

/** As many as can be read before the notice goes. */
function nameFiles(names: readonly string[]): string {
  // Five names a to e give "a, b, c (+2)"; with three or fewer nothing is added.
  const others = names.length - 3;
  return names.slice(0, 3).join(', ') + (others > 0 ? ` (+${others})` : '');
}
