/*
 * These tests run the provider against an in-memory core, with real Yjs documents on both sides,
 * and mostly compare the text that each side ends up with. `join` opens a window's copy and waits
 * until the connection has been answered, `type` changes that copy, and `core.write` changes the
 * core's document and tells its listeners. A test steers the core through `takesMs`, `failure` and
 * `restart`, then waits for the outcome, because sends run in the background. The core is new for
 * each test, while the list of pending saves is shared, so providers have to be cleaned up.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { slateNodesToInsertDelta } from '@slate-yjs/core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { applyUpdate, Doc, encodeStateAsUpdate, encodeStateVector, XmlText } from 'yjs';
import type { AccountClient } from '#bridge/client/api.ts';
import { flushAllPendingSaves } from '#renderer/documents/pending-saves.ts';
import { CodedError } from '#shared/coded-error.ts';
import type { MeetingNotesCollabUpdate } from '#shared/notes/meeting-notes.ts';
import { joinTexts } from '#shared/rich-text/join-texts.ts';
import { SHARED_ROOT } from '#shared/rich-text/shared-document.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { KnownDocument, textOfDocument } from './known-document.ts';
import { MeetingNotesCollabProvider } from './meeting-notes-collab-provider.ts';

// Vitest lifts this above the imports, so modules that load the window bridge already get this
// small object.
vi.mock('#bridge/client/window.ts', () => ({ api: { app: { getVersion: async () => '' } } }));

const p = (id: string, text: string) => ({ type: 'p', id, children: [{ text }] });
/**
 * Reads only the first leaf of each block, which is enough while the tests write unformatted text.
 */
const linesOf = (doc: Doc) =>
  textOfDocument(doc).map(({ children: [leaf] }) => (leaf as { text: string }).text);

/** Stands for the core: one document at a time, which it may close and open again from what it has stored. */
class Core {
  doc = new Doc();
  sessionId = '';
  /**
   * Outlives a restart, unlike `doc`. Fields are set before the constructor's body runs, so the
   * first `restart` already finds these two lines.
   */
  stored: RichTextValue = [p('a', 'one'), p('b', 'two')];
  sent = 0;
  failure: Error | undefined;
  takesMs = 0;
  readonly #windows = new Set<(update: MeetingNotesCollabUpdate) => void>();

  constructor() {
    this.restart();
  }

  /**
   * Whatever reached `doc` since the last `save` is gone afterwards. The text is inserted anew
   * under a new Yjs client, so merging an older copy into it would repeat every line. Listeners
   * stay registered.
   */
  restart(): void {
    this.doc = new Doc();
    this.sessionId = crypto.randomUUID();
    this.doc.get(SHARED_ROOT, XmlText).applyDelta(slateNodesToInsertDelta(this.stored as never));
  }

  save(): void {
    this.stored = textOfDocument(this.doc);
  }

  /** As another window does. */
  write(line: number, text: string): void {
    // Taken before the insertion, so that the update carries this one insertion and not the whole
    // document.
    const before = encodeStateVector(this.doc);
    const block = this.doc.get(SHARED_ROOT, XmlText).toDelta()[line].insert as XmlText;
    block.insert(0, text);
    const update = encodeStateAsUpdate(this.doc, before);
    for (const tell of this.#windows) tell({ noteId: 'n', sessionId: this.sessionId, update, revision: 1 });
  }

  /**
   * `isLogged` is false in the bootstrap, so the provider never calls the log method, which this
   * object lacks.
   */
  readonly api = {
    onCollabUpdate: (listener: (update: MeetingNotesCollabUpdate) => void) => {
      this.#windows.add(listener);
      return () => this.#windows.delete(listener);
    },
    collabConnect: async () => ({
      noteId: 'n',
      sessionId: this.sessionId,
      bootstrap: encodeStateAsUpdate(this.doc),
      revision: 0,
      reviewMode: true,
      isLogged: false,
    }),
    collabDisconnect: async () => ({ success: true }),
    collabSendUpdate: async ({ sessionId, update }: { sessionId: string; update: Uint8Array }) => {
      // Counted before the wait and before a failure, so a test can act while a send is under way,
      // and failed tries count too.
      this.sent++;
      await sleep(this.takesMs);
      if (this.failure) throw this.failure;
      // Compared after the wait, so a restart during a slow send is noticed as well. The null
      // `ack` makes the provider hand its text over through `userEdit`.
      if (sessionId !== this.sessionId) return { success: true, ack: null };
      applyUpdate(this.doc, update);
      return { success: true, ack: { sessionId, stateVector: encodeStateVector(this.doc) } };
    },
    // Joins the window's text with the core's by way of their common `base`, then opens the result
    // as yet another document with a new session.
    userEdit: async ({ content, base }: { content: RichTextValue; base: RichTextValue }) => {
      this.stored = joinTexts({ base, own: content, other: textOfDocument(this.doc) });
      this.restart();
      return { success: true };
    },
  } as unknown as AccountClient['meetingNotes'];
}

let core: Core;
let failures: { message: string; retry: () => void }[];
let replaced: number;
const open: MeetingNotesCollabProvider[] = [];

beforeEach(() => {
  core = new Core();
  failures = [];
  replaced = 0;
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  for (const provider of open.splice(0)) {
    // A destroyed provider with unsent updates stays registered as a pending save, which would
    // show up in the next test's `flushAllPendingSaves`.
    provider.pendingUpdates = [];
    provider.destroy();
  }
  vi.restoreAllMocks();
});

/**
 * The default is made anew for each call, so two plain calls act as two windows. Passing an
 * earlier result opens the same copy again, with what it knows of the core.
 */
async function join({ known, doc } = { known: new KnownDocument(), doc: new Doc() }) {
  const ignored = () => {};
  const provider = new MeetingNotesCollabProvider({
    doc,
    onConnect: ignored,
    onDisconnect: ignored,
    onError: ignored,
    onSyncChange: ignored,
    options: {
      noteId: 'n',
      instanceId: 'i',
      localOrigin: { type: 'renderer', noteId: 'n', instanceId: 'i' },
      known,
      api: core.api,
      onSaveError: ({ message }: Error, retry: () => void) => failures.push({ message, retry }),
      onSaveSuccess: ignored,
      onReadyStateChange: ignored,
      onReviewModeChange: ignored,
      onRefused: ignored,
      onReplaced: () => replaced++,
      staysJoined: () => false,
      describeUnsent: async () => ({ title: 'n', markdown: linesOf(doc).join('\n') }),
    } as never,
  });
  open.push(provider);
  provider.connect();
  // Becomes false after a refusal too, so `join` also returns when `collabConnect` rejects.
  await vi.waitFor(() => expect(provider.isConnecting).toBe(false));
  const type = (line: number, text: string) => {
    const block = doc.get(SHARED_ROOT, XmlText).toDelta()[line].insert as XmlText;
    block.insert(block.length, text);
  };
  return { provider, doc, known, type };
}

test('an action goes out whole, what follows during a slow send in one more, and readers send nothing', async () => {
  const [writer, reader] = [await join(), await join()];
  // Long enough for more letters to be typed while the first send is still waiting.
  core.takesMs = 20;
  for (const letter of ' by') writer.type(0, letter);
  // The three letters of ' by' are three updates, but the flush waits for a microtask and merges
  // them into one send.
  await vi.waitFor(() => expect(core.sent).toBe(1));
  for (const letter of ' me') writer.type(0, letter);
  core.write(0, 'Others: ');
  await writer.provider.drain();
  expect(core.sent).toBe(2);
  expect(linesOf(core.doc)).toEqual(['Others: one by me', 'two']);
  expect(linesOf(writer.doc)).toEqual(linesOf(core.doc));

  // The reader has no acknowledged change and an empty queue, so it sends nothing. The writer's
  // first `resync` sends once and remembers its change count; the second finds that count
  // unchanged and returns.
  core.sent = 0;
  await reader.provider.resync();
  expect(core.sent).toBe(0);
  await writer.provider.resync();
  await writer.provider.resync();
  expect(core.sent).toBe(1);
});

test.each([
  ['was closed when all was stored', true],
  ['was lost with what had not been stored', false],
])('when the document of the core %s, no letter is lost or stands there twice', async (_, isStored) => {
  const { provider, doc, known, type } = await join();
  type(0, ' and a half');
  await provider.drain();
  if (isStored) {
    core.save();
    known.saved();
  }
  core.restart();
  // The provider ignores this update because it bears the new session. 'Twenty-two' can therefore
  // only come from joining the texts in `userEdit`.
  core.write(1, 'Twenty-');
  type(0, ', at least');
  // `retain: 2` steps over the two existing blocks, so the new one becomes the third line.
  doc.get(SHARED_ROOT, XmlText).applyDelta([{ retain: 2 }, ...slateNodesToInsertDelta([p('c', 'three')])]);
  await vi.waitFor(() => expect(replaced).toBe(1));
  expect(linesOf(core.doc)).toEqual(['one and a half, at least', 'Twenty-two', 'three']);
  expect(provider.pendingUpdates).toEqual([]);
});

test('a text that is not taken stays, is told of and tried again, also when its note was left', async () => {
  const { provider, type } = await join();
  core.failure = new Error('disk trouble');
  type(0, '!');
  await vi.waitFor(() => expect(failures).toHaveLength(1));
  provider.destroy();
  // Leaving makes another attempt at once, and its failure is reported although the provider is no
  // longer connected.
  await vi.waitFor(() => expect(failures).toHaveLength(2));
  expect(await flushAllPendingSaves()).toEqual([{ title: 'n', markdown: 'one!\ntwo' }]);
  core.failure = undefined;
  // The latest callback drains the same queue. Waiting for the provider's own timer would take
  // five seconds, longer than `waitFor` allows by default.
  failures.at(-1)?.retry();
  await vi.waitFor(() => expect(linesOf(core.doc)).toEqual(['one!', 'two']));
  expect(await flushAllPendingSaves()).toEqual([]);
});

test('what is deleted in a note that was opened again, while the core refuses the connection, is deleted', async () => {
  const first = await join();
  first.provider.destroy();
  vi.spyOn(core.api, 'collabConnect').mockRejectedValue(new Error('busy'));
  const { provider, doc } = await join(first);
  // Turns 'one' into 'e'. A deletion doesn't move the state vector, so it reaches the core only
  // because the provider goes on listening to the document after a refused connection.
  (doc.get(SHARED_ROOT, XmlText).toDelta()[0].insert as XmlText).delete(0, 2);
  provider.destroy();
  await vi.waitFor(() => expect(linesOf(core.doc)).toEqual(['e', 'two']));
});

test('nobody hears of the last words of a note that is gone', async () => {
  const { provider, type } = await join();
  core.failure = new CodedError('note_access_revoked');
  type(0, '!');
  // Called before the microtask of the typing runs, so the send fails when the provider is already
  // disconnected. In that state a revoked note empties the queue and reports no error.
  provider.destroy();
  await vi.waitFor(() => expect(provider.pendingUpdates).toEqual([]));
  expect([failures, await flushAllPendingSaves()]).toEqual([[], []]);
});
