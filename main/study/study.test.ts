/*
 * Runs quiz generation, media upload, the service's operations and the lookups of local files
 * against a cloud that the tests start themselves and a library on disk. Each test gets a fresh
 * cloud, library, settings and signed-in account; `inAccount` runs work in that account's context,
 * as the code under test expects. Background work is collected in `background`, so a test has to
 * await it before looking at uploads, and whatever reaches the window is collected in `sent`.
 * Failures are produced by disturbing the cloud's replies. The lecture helper needs ffmpeg and the
 * page check pdftotext.
 */
import { execFileSync } from 'node:child_process';
import { rmSync, writeFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Sender } from '#bridge/server/caller.ts';
import { setAccountAuthServices } from '#main/accounts/sign-in/auth-service.ts';
import { signInForTest } from '#main/accounts/sign-in/test-sign-in.ts';
import { findBeeps } from '#main/audio/encoding/test-sound.ts';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { configureRecordingPlayback } from '#main/database/recording-playback.ts';
import { SERVICES_NAMESPACE } from '#main/foundation/settings/services.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { SLIDE_TEXT_ATTEMPTS } from '#main/note-ai/settings.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import type { NoteComponentType } from '#shared/notes/note-component.ts';
import { findStudyClip, studyPageName } from '#shared/study/study-media.ts';
import type { StudySettings } from '#shared/study/study-records.ts';
import { type Cloud, hotelLoginPage, startCloud } from '#tests/services/cloud.ts';
import { modelRefusal } from '#tests/services/model-endpoint.ts';
import { readNoteAvailability } from './availability.ts';
import { getLocalPdfPage, getLocalRecordingUrl } from './local-media.ts';
import { finishMediaUploads } from './media-upload.ts';
import { readLocalFingerprints } from './note-sources.ts';
import { cancelGeneration, generate } from './running-generations.ts';
import { STUDY_SETTINGS, unfinishedMedia } from './settings.ts';
import { deleteQuiz, getQuiz, listQuizzes, renameQuiz, submitAnswer } from './study-service.ts';

let cloud: Cloud;
let library: TestLibrary;
/**
 * Read at the time of each call, so a test may replace it to change what later work sees.
 */
let context: AccountOperationContext;
let background: Promise<unknown>[];
let sent: { name: string; payload: Record<string, unknown> }[];

const SETTINGS: StudySettings = {
  kinds: ['multiple_choice'],
  count: 5,
  difficulty: 'easy',
  model: 'orvo/auto',
  focus: '',
  language: 'English',
};
/**
 * One line for each minute of the lecture; the index gives the start time.
 */
const SPEECH = [
  'Plants turn sunlight into sugar.',
  'The green colour comes from chlorophyll.',
  'Roots bring water up from the ground.',
];

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  cloud = await startCloud();
  library = createTestLibrary();
  // Beside the library's own folder, not within it.
  const folder = library.path('../user');
  settingsStorage.open(folder, createSecrets(folder));
  // Namespaces have to be registered before values can be set in them, so the cloud's addresses
  // follow below.
  for (const namespace of [SERVICES_NAMESPACE, SLIDE_TEXT_ATTEMPTS, STUDY_SETTINGS]) {
    settingsStorage.registerNamespace(namespace as never);
  }
  const defaults = { language: 'en', transcription: { lectureLanguage: 'en' } };
  settingsStorage.registerNamespace({ name: 'settings', defaults } as never);
  // Points the services at this test's cloud; signing in afterwards already needs it.
  settingsStorage.setAll('services', cloud.settings);
  const auth = signInForTest(cloud, folder);
  const accountId = auth.getCurrentUserId();
  background = [];
  context = {
    accountId,
    dataStore: library.store,
    storageRoot: library.path(''),
    auth,
    async runBackground(work) {
      // Runs the work at once and keeps its promise, so that a test can wait for uploads which
      // `generate` itself doesn't await.
      const done = inAccount(async () => work());
      background.push(done);
      return done;
    },
  };
  // The playback code gets the same account and context as everything else here.
  configureRecordingPlayback({ run: async (work) => inAccount(work), selected: () => accountId });
  sent = [];
});
afterEach(async () => {
  // The sign-in services are global, so they are taken away before the next test sets its own.
  setAccountAuthServices(null);
  vi.restoreAllMocks();
  library.remove();
  await cloud.stop();
});

const inAccount = <T>(work: () => T) => runWithAccountOperation(context, work);
/**
 * Stands in for the window with the two members given here; every message is recorded in the order
 * of sending.
 */
const window = {
  isDestroyed: () => false,
  send: (name: string, payload: Record<string, unknown>) => void sent.push({ name, payload }),
} as unknown as Sender;

/**
 * All runs share the id 'request', which is what `cancelGeneration` is called with further down.
 */
const make = (noteIds: string[], settings: Partial<StudySettings> = {}) =>
  inAccount(() =>
    generate(window, {
      requestId: 'request',
      noteIds,
      untitledTitle: 'New note',
      settings: { ...SETTINGS, ...settings },
    }),
  );

const addText = (note_id: string, component_type: NoteComponentType, content_text: string) =>
  DatabaseService.getInstance().noteComponents.createNoteComponent({
    note_id,
    component_type,
    title: component_type,
    content_text,
  });

/**
 * Without `bytes` the file must already be at that place, as with the lecture that ffmpeg writes.
 */
async function addFile(noteId: string, type: 'slides' | 'recording', name: string, bytes?: Uint8Array) {
  const file = library.path(`${type === 'slides' ? 'slides' : 'recordings'}/${name}`);
  if (bytes) writeFileSync(file, bytes);
  const component = { note_id: noteId, component_type: type, title: name } as const;
  const added = await DatabaseService.getInstance().noteComponents.createNoteComponentWithFile(
    component,
    file,
  );
  return { id: added?.id as string, file };
}

/** With a beep at each full minute. */
async function addLecture(noteId: string): Promise<{ id: string; file: string }> {
  await library.addNote(noteId);
  // Each line lasts three seconds from its full minute: the third runs from 120000 to 123000 ms.
  const segments = SPEECH.map((text, minute) => ({
    start: minute * 60_000,
    end: minute * 60_000 + 3000,
    text,
  }));
  await addText(noteId, 'transcript', JSON.stringify([{ createdAt: 1, relativeStart: 0, segments }]));
  const file = library.path(`recordings/${noteId}.mp3`);
  // A tone of about 1 kHz (6283 is roughly 2π times 1000) for the first 0.2 s of every minute,
  // silence otherwise. 181 seconds make room for the beep at 180 s. The backslashes keep ffmpeg
  // from taking the commas as separators between filters.
  const tone = 'aevalsrc=if(lt(mod(t\\,60)\\,0.2)\\,sin(6283*t)/2\\,0):s=16000:d=181';
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', tone, '-ac', '1', '-b:a', '64k', file]);
  return addFile(noteId, 'recording', `${noteId}.mp3`);
}

test('a quiz can be answered while it is written, and its sources are heard and seen without the notes', async () => {
  await addLecture('lecture');
  await library.addNote('slides');
  // The first page has no text, so the words to be cited are on page 2.
  await addFile('slides', 'slides', 'a.pdf', makePdf(['', 'Cells have thin walls.']));
  let writeRest = () => {};
  // Holds the second question back until the test calls `writeRest`. This keeps the quiz half
  // written for as long as the live message is examined.
  cloud.study.beforeQuestion = (index) =>
    index === 1 &&
    new Promise<void>((resolve) => {
      writeRest = resolve;
    });

  // Not awaited yet, because it can't finish while the question is held back. The note 'gone'
  // doesn't exist and must be left out without failing the others.
  const making = make(['lecture', 'gone', 'slides']);
  const live = await vi.waitUntil(
    () => sent.find(({ name }) => name === 'study:generateLive')?.payload,
    20_000,
  );
  // One question is there, yet the attempt already spans all five that were asked for.
  expect(live).toMatchObject({
    accountId: context.accountId,
    requestId: 'request',
    quiz: {
      writing: true,
      question_count: 1,
      source_label: 'lecture',
      source_note_ids: ['lecture', 'slides'],
    },
    attempt: { question_indices: [0, 1, 2, 3, 4] },
  });
  writeRest();
  const made = await making;
  if (!made.ok) throw new Error(made.error.kind);
  // Fewer questions than requested is still a success: five asked for, four written.
  expect(made).toMatchObject({ value: { requested_count: 5, quiz: { writing: false, question_count: 4 } } });
  // Counts the bare text of the notes, without the transcript's JSON or anything for the empty
  // page.
  expect(made.inputChars).toBe([...SPEECH, 'Cells have thin walls.'].join('').length);
  // Hashes stored with the quiz must equal those computed later from the same notes, or an
  // unchanged note would look changed.
  expect(made.value.quiz.source_hashes).toEqual(
    await inAccount(() => readLocalFingerprints(['lecture', 'gone', 'slides'])),
  );

  // The list of unfinished media empties only when the upload is through, so this wait comes
  // first.
  await Promise.all(background);
  expect(unfinishedMedia()).toEqual([]);
  const media = cloud.study.quizzes[0]?.media ?? new Map();
  expect([...media.keys()]).toHaveLength(4);
  // Looks for the clip that covers the third line, spoken at 120 s.
  const clip = findStudyClip([...media.keys()], 'lecture', 120_000);
  const file = library.path('../clip.aac');
  writeFileSync(file, media.get(clip?.name));
  expect(clip).toMatchObject({ startMs: 110_000, endMs: 150_000 });
  // The clip starts at 110 s and the beep sounds at 120 s, so it must be heard 10 s in. A
  // precision of -3 allows 500 ms either way.
  expect(findBeeps(file)).toEqual([expect.closeTo(10_000, -3)]);
  // Reuses the same path; pdftotext goes by the content, not by the file's ending.
  writeFileSync(file, media.get(studyPageName('slides', 2)));
  expect(execFileSync('pdftotext', [file, '-'], { encoding: 'utf8' })).toContain('thin');
});

test('a quiz whose connection breaks is picked up, and its sources are stored once the network is back', async () => {
  await addLecture('lecture');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Two breaks in one generation, and the quiz still has to arrive whole.
  cloud.study.breaks.push(0, 1);
  const first = await make(['lecture'], { count: 3 });
  expect(first).toMatchObject({
    ok: true,
    value: { quiz: { question_count: 3 }, attempt: { finished: false } },
  });
  await Promise.all(background);
  expect(unfinishedMedia()).toEqual([]);

  cloud.study.beforeQuestion = (index) => {
    // The address contains the quiz's id, which exists only once writing has begun, so the
    // disturbance is set up from within this hook.
    const media = `/ai/study/quizzes/${cloud.study.quizzes[0]?.quiz.id}/media`;
    // Three drops in a row outlast the repeated tries of a PUT; fewer would be made good
    // unnoticed.
    if (index === 0) cloud.disturb(`${media}/clip-lecture-0-30000.aac`, 'drop', 3);
  };
  expect(await make(['lecture'], { count: 3 })).toMatchObject({ ok: true });
  await Promise.all(background);
  // One missing clip keeps the whole quiz on the list.
  expect(unfinishedMedia()).toHaveLength(1);
  const names = () => [...(cloud.study.quizzes[0]?.media.keys() ?? [])];
  // The other two clips are stored although the first one failed, so one failure doesn't end the
  // upload.
  expect(names()).toEqual(['clip-lecture-50000-90000.aac', 'clip-lecture-110000-150000.aac']);
  // The same call that the idle service makes for each account. It adds the missing clip, and the
  // quiz leaves the list.
  await inAccount(finishMediaUploads);
  expect(names()).toHaveLength(3);
  expect(unfinishedMedia()).toEqual([]);

  // The service, too, may have given up by then.
  cloud.study.breaks.push(0);
  // After the break the quiz is looked up, and this reply says that writing has ended without a
  // single question. There is nothing to pick up, so the failure of the connection is what
  // remains.
  cloud.study.beforeQuestion = () => {
    const kept = cloud.study.quizzes[0];
    const left = { ...kept?.quiz, questions: [], writing: false, latest_attempt: kept?.attempts[0] };
    cloud.disturb(`/ai/study/quizzes/${left.id}`, () => Response.json(left));
  };
  expect(await make(['lecture'], { count: 1 })).toMatchObject({ ok: false, error: { kind: 'network' } });
});

test('what keeps notes from becoming a quiz', async () => {
  await library.addNote('empty');
  await library.addNote('slides');
  const { file } = await addFile('slides', 'slides', 'a.pdf', makePdf(['Cells have thin walls.']));
  // The 101 entries are all the same note, which shows that the limit applies to the list as sent.
  const refusals: [string, Awaited<ReturnType<typeof make>>][] = [
    ['no_source', await make(['empty'])],
    ['too_many_notes', await make(Array(101).fill('empty'))],
  ];
  const generation = '/ai/study/quizzes/generate';
  // Pairs the expected kind with the reply that causes it. The code matters as well as the status:
  // 429 with 'study_busy' means another generation is running, with another code a plain rate
  // limit.
  const replies: [string, Parameters<Cloud['disturb']>[1]][] = [
    ['generation_in_progress', modelRefusal(429, 'study_busy')],
    ['rate_limited', modelRefusal(429, 'slow_down')],
    ['too_long', modelRefusal(413, 'study_too_long')],
    ['nothing_generated', modelRefusal(422, 'study_nothing')],
    ['generation_failed', modelRefusal(500, 'oops')],
    ['generation_failed', () => Response.json({})],
    ['network', hotelLoginPage()],
    ['network', 'drop'],
  ];
  for (const [kind, reply] of replies) {
    cloud.disturb(generation, reply);
    refusals.push([kind, await make(['slides'])]);
  }
  // With nothing left of the allowance, a 429 is reported as a spent quota and not as
  // `rate_limited`, which the same status gave above.
  cloud.models.usage = { metered: true, llmRemainingPercentage: 0 };
  cloud.disturb(generation, modelRefusal(429, 'rate_limit_exceeded'));
  refusals.push(['quota_exceeded', await make(['slides'])]);
  // Taken before the last two cases, neither of which may send a request for generation.
  const count = cloud.received('POST', generation).length;
  const givenUp = make(['slides']);
  // Works without waiting, since `generate` enters its controller into the map before its first
  // await.
  cancelGeneration('request');
  refusals.push(['cancelled', await givenUp]);
  // The component still names the file, but it is gone from the disk. This has to come last, as
  // the cases above need the slides.
  rmSync(file);
  refusals.push(['pdf_not_on_device', await make(['slides'])]);
  for (const [kind, result] of refusals) expect(result).toMatchObject({ ok: false, error: { kind } });
  expect(cloud.received('POST', generation)).toHaveLength(count);
});

test('a quiz that is being written doesn’t keep the user in the account', async () => {
  await addLecture('lecture');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const leaving = new AbortController();
  // `generate` takes `leaving` from the operation context, so the context is replaced before the
  // run starts.
  context = { ...context, leaving: leaving.signal };
  // Never resolves, so nothing but the abort can end this generation.
  cloud.study.beforeQuestion = (index) => index === 1 && new Promise(() => {});
  const making = make(['lecture']);
  // Leaving any earlier would find no question written and hence no media to remember.
  await vi.waitUntil(() => sent.some(({ name }) => name === 'study:generateLive'), 20_000);
  leaving.abort();
  expect(await making).toMatchObject({ ok: false, error: { kind: 'cancelled' } });
  await Promise.all(background);
  // Its sound is stored when the account is back.
  expect(unfinishedMedia()).toHaveLength(1);
});

test('only the service’s own word counts, and what can be asked again is', async () => {
  await addLecture('lecture');
  await make(['lecture'], { count: 3 });
  await Promise.all(background);
  const [kept] = cloud.study.quizzes;
  const id = kept?.quiz.id ?? '';
  const path = `/ai/study/quizzes/${id}`;

  // Two drops are made good by the third try, because a GET may be repeated.
  cloud.disturb('/ai/study/quizzes', 'drop', 2);
  expect(await inAccount(() => listQuizzes('lecture', 0))).toMatchObject({
    ok: true,
    value: { quizzes: [{ id, question_count: 3 }], hasMore: false },
  });
  const attemptId = kept?.attempts[0]?.id ?? '';
  const answer = () => inAccount(() => submitAnswer(attemptId, { question_index: 0, choice_index: 1 }));
  const answers = `/ai/study/attempts/${attemptId}/answers`;
  // The same replies mean something else outside generation: 413 is `api_error` here, not
  // `too_long`, and 'study_busy' doesn't change the rate limit. A body with a good status but no
  // result is refused too.
  const refusals: [string, Parameters<Cloud['disturb']>[1]][] = [
    ['network', hotelLoginPage()],
    ['api_error', () => Response.json({ welcome: true })],
    ['network', 'drop'],
    ['rate_limited', modelRefusal(429, 'study_busy')],
    ['api_error', modelRefusal(413, 'study_too_long')],
    ['grading_failed', modelRefusal(502, 'study_grading_failed')],
  ];
  for (const [kind, reply] of refusals) {
    cloud.disturb(answers, reply);
    expect(await answer()).toMatchObject({ ok: false, error: { kind } });
  }
  // None of the failures may have counted as an answer, the dropped connection included.
  expect(kept?.attempts[0]?.answered_count).toBe(0);
  expect(await answer()).toEqual({ ok: true, value: { question_result: false } });
  // Six refused answers and one accepted make seven requests; a repeated POST would show as an
  // eighth.
  expect(cloud.received('POST', answers)).toHaveLength(refusals.length + 1);

  expect(await inAccount(() => renameQuiz(id, 'Plants'))).toEqual({ ok: true, value: null });
  expect(await inAccount(() => getQuiz(id))).toMatchObject({ value: { title: 'Plants' } });
  // The reply to the first DELETE is disturbed. Should the repeated one find the quiz gone, its
  // 404 counts as deleted.
  cloud.disturb(path, 'cut');
  expect(await inAccount(() => deleteQuiz(id))).toEqual({ ok: true, value: null });
  expect(await inAccount(() => getQuiz(id))).toMatchObject({ error: { kind: 'not_found', status: 404 } });

  cloud.accounts.endSessions('ann@example.com');
  expect(await inAccount(() => listQuizzes(null, 0))).toMatchObject({ error: { kind: 'login_required' } });
  // Asked again because the first refusal must not change what the next one says.
  expect(await inAccount(() => listQuizzes(null, 0))).toMatchObject({ error: { kind: 'login_required' } });
});

test('the files of this device: the recording that is there, a page, and whether a note has changed', async () => {
  await library.addNote('lecture');
  const lost = await addFile('lecture', 'recording', 'lost.mp3', Buffer.from('lost'));
  // The note keeps the component while its file is missing, so there is no URL to give.
  rmSync(lost.file);
  expect(await inAccount(() => getLocalRecordingUrl('lecture'))).toBeNull();
  await addFile('lecture', 'recording', 'there.mp3', Buffer.from('there'));
  // A second recording whose file exists is found in spite of the lost one.
  expect(await inAccount(() => getLocalRecordingUrl('lecture'))).toMatch(/^orvo-media:\/\/recording\//);

  const first = await addFile('lecture', 'slides', 'a.pdf', makePdf(['One', 'Two']));
  const fingerprint = async () => (await inAccount(() => readLocalFingerprints(['lecture']))).lecture;
  const one = await fingerprint();
  // With one PDF the fingerprint is a bare hash of 64 hex digits; the second PDF below changes its
  // form to one that starts with 'v2:'.
  expect(one).toMatch(/^[0-9a-f]{64}$/);
  expect(await inAccount(() => getLocalPdfPage('lecture', 2, null))).toBeInstanceOf(Uint8Array);
  // The PDF has two pages, so page 3 gives null and not an error.
  expect(await inAccount(() => getLocalPdfPage('lecture', 3, null))).toBeNull();
  await addFile('lecture', 'slides', 'b.pdf', makePdf(['Three']));
  // With two PDFs a page number alone is ambiguous. Naming the component, as in the next check,
  // settles it.
  expect(await inAccount(() => getLocalPdfPage('lecture', 1, null))).toBeNull();
  expect(await inAccount(() => getLocalPdfPage('lecture', 1, first.id))).toBeInstanceOf(Uint8Array);
  const two = await fingerprint();
  expect(two).toMatch(/^v2:/);
  await addText('lecture', 'meeting_notes', JSON.stringify([{ type: 'p', children: [{ text: ' ' }] }]));
  // A note of nothing but blanks counts as no note: it leaves the fingerprint alone, and the
  // availability below says false.
  expect(await fingerprint()).toBe(two);
  const { noteComponents } = DatabaseService.getInstance();
  const [body] = await noteComponents.getNoteComponentsByType('lecture', 'meeting_notes');
  expect(await inAccount(readNoteAvailability)).toEqual({
    lecture: { transcript: false, note: false, pdf: true },
  });
  const text = JSON.stringify([{ type: 'p', children: [{ text: 'New words' }] }]);
  await noteComponents.updateNoteComponent(body?.id ?? '', { content_text: text });
  // Real words in the same component change both the fingerprint and the availability.
  expect(await fingerprint()).not.toBe(two);
  expect(await inAccount(readNoteAvailability)).toEqual({
    lecture: { transcript: false, note: true, pdf: true },
  });
});
