/*
 * Passes what is said during a recording to the automations that run live, and ends their sessions
 * with it. Appending lines returns at once and leaves the work to a chain of promises, while
 * ending waits for the sessions, and settling waits for all endings under way up to a time limit.
 * Sessions are also held in one set across recordings, through which they can be closed by
 * account. Trying an automation on a past note uses the same kind of session without a recording.
 */
import { withTimeLimit } from '#main/foundation/time-limit.ts';
import { getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import type { LiveAutomations } from '#main/transcription/live-recording.ts';
import type { Automation, AutomationRun } from '#shared/automations/runs.ts';
import { getOriginalText } from '#shared/transcript/text.ts';
import { LIVE_TEST_LINES } from '../constants.ts';
import { readNote } from '../notes/note-material.ts';
import { NOTE_GONE } from '../notes/note-tools.ts';
import { listAutomations } from '../store/automations.ts';
import { automationsCovering } from '../store/covered-notes.ts';
import { LiveSession } from './live-session.ts';

interface LiveRecording {
  /** In the order in which they joined. */
  sessions: Promise<readonly LiveSession[]>;
  /** Automations that were looked at, whether they cover the note or not. */
  readonly seen: Set<string>;
}

/**
 * By recording id, from the first lines until the recording ends.
 */
const recordings = new Map<string, LiveRecording>();
/**
 * Endings that are still being waited for, so that settleLiveTranscripts can find them.
 */
const endings = new Set<Promise<unknown>>();
/** Also those whose recording has ended, while they try once more. */
const open = new Set<LiveSession>();

/** Automations that run while a note is being recorded. A recording tells what is said, and never waits for them. */
export const liveAutomations: LiveAutomations = {
  appendLiveTranscript(noteId, recordingId, lines) {
    if (lines.length === 0) return;
    const recording = recordings.get(recordingId) ?? { sessions: Promise.resolve([]), seen: new Set() };
    recordings.set(recordingId, recording);
    // Looked for with each batch of lines, so an automation turned on halfway through joins then
    // and gets the lines from that batch on.
    const joining = listAutomations().filter(
      ({ id, enabled, trigger }) => enabled && trigger === 'recording.live' && !recording.seen.has(id),
    );
    if (joining.length > 0) {
      // Marked before the start, which takes time: a batch that arrives meanwhile would otherwise
      // start a second session for the same automation.
      for (const { id } of joining) recording.seen.add(id);
      const started = startSessions(joining, noteId);
      // Builds on the earlier promise: sessions a and b with c joining become a, b, c. As
      // startSessions answers a failure with an empty list, those already there are kept.
      recording.sessions = Promise.all([recording.sessions, started]).then((sessions) => sessions.flat());
    }
    // Waits for those who join with this batch too. Batches stay in order, because a later promise
    // settles only after the one it builds on has run the callbacks registered before.
    void recording.sessions.then((sessions) => {
      for (const session of sessions) session.queue(lines);
    });
  },

  async endLiveTranscript(recordingId) {
    const ending = endSessions(recordingId);
    // Added before the wait, so that settling at the same time sees it; removed again even if the
    // ending fails.
    endings.add(ending);
    await ending.finally(() => endings.delete(ending));
  },

  async settleLiveTranscripts(timeoutMs) {
    // A failed ending doesn't cut the wait for the others short. Endings that begin after this
    // call are not waited for.
    await withTimeLimit(Promise.allSettled(endings), timeoutMs);
  },
};

async function endSessions(recordingId: string): Promise<void> {
  const recording = recordings.get(recordingId);
  // Taken out before the wait, so the sessions being ended get no further lines. An id that isn't
  // known ends nothing.
  recordings.delete(recordingId);
  await Promise.all(((await recording?.sessions) ?? []).map((session) => session.end()));
}

async function startSessions(automations: readonly Automation[], noteId: string): Promise<LiveSession[]> {
  try {
    const note = await readNote(noteId);
    if (!note) return [];
    const covering = await automationsCovering(automations, note);
    const sessions = covering.map((one) => new LiveSession(one, { id: noteId, title: note.title ?? '' }));
    // Closed sessions of earlier recordings leave the set here, when new ones join; those still
    // trying once more are not closed and stay.
    for (const session of open) if (session.isClosed) open.delete(session);
    for (const session of sessions) open.add(session);
    return sessions;
  } catch (error) {
    console.error('[Automations] Live sessions did not start:', error);
    return [];
  }
}

/** Of one account, or all. */
export function endLiveSessions(accountId?: string): void {
  for (const session of open) {
    // Closing doesn't take the session out of the set; startSessions or the end of a try does
    // that.
    if (accountId === undefined || session.accountId === accountId) session.close('interrupted');
  }
}

const tries = new Map<string, Promise<AutomationRun>>();

/** Runs a live automation on what was said last in a note. Whoever asks again meanwhile gets the same run. */
export function testLiveAutomation(automation: Automation, noteId: string): Promise<AutomationRun> {
  // The program is part of the key, so a changed automation with the same id gets its own run
  // while the earlier one is still going.
  const key = JSON.stringify([automation.id, noteId, automation.program]);
  const running = tries.get(key);
  if (running) return running;
  // The entry goes on failure as well, so asking again then starts a new run. The callback can't
  // run before the entry is set below, as promises call back later.
  const started = tryOnLastLines(automation, noteId).finally(() => tries.delete(key));
  tries.set(key, started);
  return started;
}

async function tryOnLastLines(automation: Automation, noteId: string): Promise<AutomationRun> {
  const note = await readNote(noteId);
  // Throws where startSessions quietly returns an empty list, because here someone waits for the
  // outcome.
  if (!note) throw new Error(NOTE_GONE);
  const lines = (await getExistingEntries(noteId))
    .map((entry) => ({ text: getOriginalText(entry), speaker: entry.segments?.[0]?.speaker }))
    .filter(({ text }) => text.trim());
  const session = new LiveSession(automation, { id: noteId, title: note.title ?? '' });
  // Held in the set while it runs, so that endLiveSessions reaches a try as well.
  open.add(session);
  // Blank lines are gone before the cut, so up to six lines with text are used; a note with four
  // gives all four.
  return session.tryOn(lines.slice(-LIVE_TEST_LINES)).finally(() => open.delete(session));
}
