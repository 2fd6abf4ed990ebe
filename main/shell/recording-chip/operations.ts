/*
 * Answers what the pages ask of the recording chip, its preview and the start card. Pages share
 * these operations, so a handler that acts first checks which page is calling: the chip or card
 * for dragging and opening, the preview's window for the card's controls, the main page for
 * meetings. A call from elsewhere is ignored or gets an empty answer.
 */
import { safeSend } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { Core } from '#main/foundation/room.ts';
import { readRecentTranscript } from '#main/notes/transcripts/recent-transcript.ts';
import { getRecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import type { Shell } from '../shell.ts';
import { PREVIEW_ENTRIES } from './constants.ts';
import { changeStartCardSetting } from './start-card-settings.ts';

export function setupRecordingChipHandlers(
  { recordingChip: chip, pages, mainWindow }: Pick<Shell, 'recordingChip' | 'pages' | 'mainWindow'>,
  { accounts }: Pick<Core, 'accounts'>,
): void {
  createDomainHandlers('recordingChip', {
    openApp: ({ sender }) => (chip.isHandle(sender) ? chip.openRecordingNote() : undefined),
    beginDrag({ sender }, from) {
      if (chip.isHandle(sender)) chip.beginDrag(from);
    },
    endDrag({ sender }, at) {
      if (chip.isHandle(sender)) chip.endDrag(at);
    },
    async getRecentTranscript({ sender }) {
      const recorder = getRecordingOrchestrator();
      const { noteId } = recorder.getStatus();
      if (!noteId || !chip.isPreview(sender)) return null;
      // Another account may be on screen by now.
      const accountId = recorder.getSessionAccountId() ?? null;
      // Reads as the account that the recording belongs to; under the one on screen the note might
      // not be found.
      return accounts.run(accountId, () => readRecentTranscript(noteId, PREVIEW_ENTRIES));
    },

    getStartCard: () => chip.startCardView(),
    changeStartCardSetting({ sender }, change) {
      const card = chip.startCard;
      // Settings count only while the card still offers its recording. A click that arrives after
      // that changes nothing.
      if (card?.state !== 'configuring' || !chip.isPreview(sender)) return;
      changeStartCardSetting(change);
      // Choosing a language is the list's purpose, so the choice also closes it.
      if (change.key === 'lectureLanguage') card.setLanguageListOpen(false);
    },
    setStartCardLanguageListOpen({ sender }, isOpen) {
      if (chip.isPreview(sender)) chip.startCard?.setLanguageListOpen(isOpen);
    },
    closeStartCard({ sender }) {
      // Only a meeting's card can be closed this way; the page that asked for it hears 'cancel'.
      if (chip.isPreview(sender) && chip.startCard?.meeting) chip.cancelStartCard();
    },

    showMeetingStartCard({ sender }, meeting) {
      // A recording that the user has asked for just now comes first.
      const isFree = chip.startCard === null && !mainWindow.get()?.isFocused();
      if (sender !== pages.main() || !isFree) return false;
      const tell = (result: 'start' | 'cancel' | 'handBack') =>
        safeSend(sender, 'recordingChip:meetingStartCardResult', result);
      // False here too if the user has turned the small windows off. After true, the outcome
      // reaches the main page later, as an event.
      return chip.showStartCard({
        start: () => tell('start'),
        meeting: { ...meeting, onCancel: () => tell('cancel'), onHandBack: () => tell('handBack') },
      });
    },
    endMeetingStartCard({ sender }) {
      if (sender === pages.main()) chip.endMeetingStartCard();
    },
  });
}
