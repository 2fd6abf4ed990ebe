/*
 * Listens for requests to start a recording that come from outside the window's own buttons, and
 * carries each through in a fixed order. It settles the destination, asks whether a recording may
 * start, opens or creates the note, and only then starts recording into it. A request that arrives
 * while another is being handled, or while a recording runs or starts, is dropped without a
 * message.
 */
import { useEffect, useEffectEvent, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import type { PrivateNoteDestination, StartRecordingOptions } from '#bridge/contract/app.ts';
import type { CalendarEventNote } from '#bridge/contract/lecture-notes.ts';
import { accountsRead } from '#renderer/accounts/accounts-read.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { reads } from '#renderer/foundation/reads/reads.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { useCreateNote } from '#renderer/notes/use-create-note.ts';
import { findDestination, listPrivateDestinations } from './private-destinations.ts';
import { useTranscription } from './transcription-provider.tsx';
import { usePrivateNoteDestination } from './use-private-note-destination.ts';

/** Starts in the window what the recording shortcut or a meeting's alert has asked for. Draws nothing. */
export function PrivateRecordingBridge(): null {
  const { t } = useTranslation('layout');
  const selected = usePrivateNoteDestination();
  const { isRecording, isStarting, canStartRecording, startRecording } = useTranscription();
  const { createNote } = useCreateNote();
  const { refreshTreeData } = useSidebar();
  const { selectNote } = useNote();
  // A ref, since it changes at once. The steps before startRecording are asynchronous, and
  // isStarting can't yet hold back a second request during them.
  const isUnderWay = useRef(false);

  /** Answers the note to record into, which is open by then. */
  async function openNoteIn({ accountId }: PrivateNoteDestination, event?: CalendarEventNote | null) {
    if (!event) return createNote({ title: null, accountId });
    // An empty title is replaced too, not only a missing one.
    const title = event.title || t('calendar.untitledEvent');
    const { lectureNotes } = getAccountDataApi(accountId);
    const { note } = await lectureNotes.findOrCreateForCalendarEvent({ ...event, title });
    // What a team sees isn't recorded into by a press outside of it.
    if (note.channel_id) return createNote({ title, accountId });
    // This note didn't come from createNote, so it is selected and the sidebar's tree is refreshed
    // here.
    selectNote(note.id, accountId);
    await refreshTreeData();
    return note;
  }

  // An effect event sees the values of the latest render, although the subscription below is made
  // only once.
  const start = useEffectEvent(
    async (
      requested?: PrivateNoteDestination | null,
      event?: CalendarEventNote | null,
      { followSystemAudioSetting = false }: StartRecordingOptions = {},
    ) => {
      if (isUnderWay.current || isRecording || isStarting) return;
      isUnderWay.current = true;
      try {
        const { accounts } = await reads.ensureQueryData(accountsRead);
        // What the request names goes before the selected destination. Either has to be among
        // those listed now, so an account without a session ends in the toast, as does having
        // neither.
        const destination = findDestination(listPrivateDestinations(accounts), requested ?? selected ?? null);
        if (!destination) {
          showErrorToast(t('privateNotes.unavailable'));
          return;
        }
        // Asked before the note is made, so that a refused recording leaves no empty note behind.
        if (!(await canStartRecording())) return;
        const { id } = await openNoteIn(destination, event);
        const { accountId } = destination;
        // When the setting is to be followed the option is left out, not set to false, because
        // startRecording would take false as an order to leave the system's sound out.
        await startRecording(id, { accountId, ...(!followSystemAudioSetting && { forceSystemAudio: true }) });
      } catch (error) {
        console.error('Failed to start a recording from outside the window:', error);
        showErrorToast(t('privateNotes.createFailed'));
      } finally {
        // Also reached by the early returns above; otherwise one refused request would block all
        // later ones.
        isUnderWay.current = false;
      }
    },
  );

  useEffect(() => api.app.onStartRecording((...request) => void start(...request)), []);
  return null;
}
