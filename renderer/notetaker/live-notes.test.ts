/*
 * Runs live notes and their real provider against a core that only records joins and leaves. A
 * note lives in a map shared by the whole module, so each test opens another note id. openEditor
 * plays the part of an editor: it connects a provider to the note's current document and waits
 * until the attempt has ended, well or badly.
 */
import { expect, test, vi } from 'vitest';
import type { CollabProviderInput } from '#renderer/editor/collab-binding.ts';
import { holdLiveNote, type LiveNote, openLiveNote } from './live-notes.ts';
import { MeetingNotesCollabProvider } from './meeting-notes-collab-provider.ts';

/**
 * Hoisted because live-notes.ts already subscribes to onSaveFailed and onSaved while it is being
 * imported.
 */
const core = vi.hoisted(() => {
  vi.stubGlobal('sessionStorage', {});
  const calls: string[] = [];
  const meetingNotes = {
    onSaveFailed: () => {},
    onSaved: () => {},
    onCollabUpdate: () => () => {},
    getContent: async () => [],
    collabConnect: async () => {
      calls.push('join');
      return { sessionId: 's', bootstrap: new Uint8Array([0, 0]), revision: 0, reviewMode: false };
    },
    collabDisconnect: async () => calls.push('leave'),
  };
  return { calls, api: { meetingNotes, forAccount: () => ({ meetingNotes }) } };
});
vi.mock('#bridge/client/window.ts', () => core);

async function openEditor(note: LiveNote): Promise<MeetingNotesCollabProvider> {
  const { doc, provider } = note.getState().config;
  const ignored = () => {};
  const callbacks = { onConnect: ignored, onDisconnect: ignored, onError: ignored, onSyncChange: ignored };
  const input: CollabProviderInput = { doc, options: provider.options as never, ...callbacks };
  const connection = new MeetingNotesCollabProvider(input);
  connection.connect();
  await vi.waitFor(() => expect(connection.isConnecting).toBe(false));
  return connection;
}

test('a note whose editor makes way for another one stays open and hears what others write', async () => {
  const note = openLiveNote('ann', 'n');
  const leave = holdLiveNote(note);
  const first = await openEditor(note);
  leave();
  // Held again before the timer set by leave can run, so the note has a holder when unused ones
  // are forgotten.
  const leaveAgain = holdLiveNote(note);
  const second = await openEditor(note);
  first.destroy();
  expect(core.calls).toEqual(['join', 'join']);
  expect(note.getState().isReady).toBe(true);
  // With no holder and nothing to undo, the note is out of use at once, so destroying the last
  // editor leaves the core's document.
  leaveAgain();
  second.destroy();
  expect(core.calls).toContain('leave');
});

test('a note that cannot be opened says so until it can', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  // Only the first attempt fails; the one made within the next five seconds gets the usual answer.
  vi.spyOn(core.api.meetingNotes, 'collabConnect').mockRejectedValueOnce(new Error('disk full'));
  const note = openLiveNote('ann', 'other');
  const editor = await openEditor(note);
  expect(note.getState()).toMatchObject({ isReady: false, isRefused: true });
  await vi.advanceTimersByTimeAsync(5000);
  expect(note.getState()).toMatchObject({ isReady: true, isRefused: false });
  editor.destroy();
  vi.useRealTimers();
});
