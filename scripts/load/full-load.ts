/**
 * All that Orvo may be asked to do at once: a lecture is recorded and written down, notes sync with another computer that
 * changes them, Codex builds the wiki, automations run, and somebody writes.
 */
import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { type DesktopSession, startDesktopSession } from '../../tests/desktop-session.ts';
import { type Program, startProgram, writeServices } from '../../tests/program.ts';
import { type Cloud, startCloud } from '../../tests/services/cloud.ts';
import { type ScriptedCodex, type ScriptedTurn, startCodex } from '../../tests/services/codex.ts';
import { startSoundServer } from '../../tests/services/sound-server.ts';
import { SOUND_FILE, SOUND_PLACE, SOUND_SPEED } from './sound-source.ts';

export const EMAIL = 'ann@example.com';
/** Between two lectures, in seconds. */
export const PAUSE = 1.5;
const NOTES = 40;
const OTHER_COMPUTER_MS = 3000;
const AUTOMATION_MS = 15_000;
/** What an agent takes for a batch of notes, at the least. */
const AGENT_MS = 5000;

export interface FullLoad {
  readonly session: DesktopSession;
  readonly cloud: Cloud;
  /** On the same data each time. */
  start(): Promise<Program>;
  /** Signs in, turns sync on, and writes the notes and automations that the rest works with. */
  prepare(page: Page): Promise<void>;
  /** Begins what goes on beside the recording, and answers what ends it. It lives through the end of the program. */
  keepBusy(program: () => Program | undefined): () => void;
  /** Starts to record into the note "Long lecture", and answers it. */
  record(page: Page): Promise<string>;
  /** What the notes have taken on their way to the cloud, in MB. */
  uploaded(): number;
  /** Seconds of sound that the microphone has given. */
  soundPlace(): number;
  stop(): Promise<void>;
}

export async function startFullLoad(speed: number): Promise<FullLoad> {
  const session = await startDesktopSession();
  const cloud = await startCloud();
  const codex = await startCodex();
  const sound = await startSoundServer();
  await sound.addMicrophone('desk-mic', 'Desk microphone');
  const lecture = speakLecture(session, speed);
  Object.assign(session.env, sound.env, cloud.objects.environment, { SHELL: codex.shell });
  writeServices(session, cloud.settings);
  codex.act = (turn) => buildWiki(codex, turn);
  let uploaded = 0;
  /** The cloud keeps all that it gets for tests to look at, which is too much here. */
  const takeRequests = () => {
    for (const { path, body } of cloud.requests.splice(0))
      if (path === '/sync/upload-data') uploaded += body.length;
  };
  const taking = setInterval(takeRequests, 1000);

  return {
    session,
    cloud,
    start: () => startProgram(session),
    prepare: (page) => prepare(page, cloud),
    keepBusy: (program) => keepBusy(program, cloud),
    async record(page) {
      lecture.beginAnew();
      return page.evaluate(async () => {
        const note = (await window.api.lectureNotes.getAll()).find(({ title }) => title === 'Long lecture');
        const id = note?.id ?? '';
        for (let tries = 1; ; tries++) {
          const answer = await window.api.transcription.startRecording({ noteId: id, lectureLanguage: 'en' });
          if (answer.success) return id;
          // A machine at its limits may not have started the sound's source in time.
          if (tries === 10) throw new Error(answer.error);
        }
      });
    },
    uploaded: () => Math.round(uploaded / 2 ** 20),
    soundPlace: lecture.place,
    async stop() {
      clearInterval(taking);
      await Promise.all([sound.stop(), codex.remove(), cloud.stop()]);
      await session.stop();
    },
  };
}

/** Gives the lecture to every microphone of the session, over and over. */
export function speakLecture(session: DesktopSession, speed: number) {
  const [soundFile, place] = [path.join(session.folder, 'lecture.f32'), path.join(session.folder, 'place')];
  const lecture = path.join(import.meta.dirname, '../../tests/fixtures/lecture/lecture.flac');
  const format = ['-af', `apad=pad_dur=${PAUSE}`, '-ar', '16000', '-ac', '1', '-f', 'f32le'];
  execFileSync('ffmpeg', ['-v', 'error', '-i', lecture, ...format, soundFile]);
  const source = path.join(import.meta.dirname, 'sound-source.ts');
  session.install(
    'parec',
    `#!/bin/sh\nexec ${process.execPath} --disable-warning=ExperimentalWarning ${source}\n`,
  );
  Object.assign(session.env, {
    [SOUND_FILE]: soundFile,
    [SOUND_SPEED]: String(speed),
    [SOUND_PLACE]: place,
  });
  return {
    beginAnew: () => rmSync(place, { force: true }),
    /** Seconds of sound given so far. */
    place: () => (existsSync(place) ? Number(readFileSync(place, 'utf8')) : 0),
  };
}

async function prepare(page: Page, cloud: Cloud): Promise<void> {
  await page.evaluate((email) => window.api.auth.sendCode(email), EMAIL);
  const code = cloud.accounts.codeFor(EMAIL) ?? '';
  await page.evaluate(([email, sent]) => window.api.auth.verifyCode(email, sent), [EMAIL, code] as const);
  await page.getByRole('button', { name: `Personal notes ${EMAIL}`, exact: true }).waitFor();
  cloud.slack.connect(EMAIL);
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await button('Settings').click();
  await button('Sync').click();
  await button('Start syncing').click();
  await page.getByText('Everything is synced').waitFor({ timeout: 60_000 });
  await page.keyboard.press('Escape');

  await page.evaluate(
    async ({ notes, automations }) => {
      const { codex, lectureNotes, noteComponents } = window.api;
      await codex.setEnabled(true);
      for (let number = 1; number <= notes; number++) {
        const { id } = await lectureNotes.create({ title: `Lecture ${number}`, lecture_date: '2026-03-02' });
        const content_text = `Fact ${number}. ${'And so on. '.repeat(600)}`;
        await noteComponents.create({ note_id: id, component_type: 'memo', title: 'Memo', content_text });
      }
      // Later than the others, so that its row is in sight.
      const { id } = await lectureNotes.create({ title: 'Long lecture', lecture_date: '2026-05-04' });
      const content_text = 'What is typed goes here.';
      await noteComponents.create({ note_id: id, component_type: 'meeting_notes', title: '', content_text });
      for (const automation of JSON.parse(automations)) await window.api.automations.save(automation);
    },
    { notes: NOTES, automations: JSON.stringify([ALONG, BY_HAND]) },
  );
}

const post = (message: string) => ({
  kind: 'tool',
  id: 's1',
  label: 'Post',
  service: 'slack',
  tool: 'slack_send_message',
  args: { channel_id: 'C0GENERAL', message },
});
const ALONG = {
  name: 'Tell along',
  trigger: 'recording.live',
  enabled: true,
  program: { steps: [post('Live: {{live}}')] },
};
const BY_HAND = {
  name: 'By hand',
  trigger: 'recording.ended',
  enabled: true,
  program: { steps: [post('By hand')] },
};

function keepBusy(program: () => Program | undefined, cloud: Cloud): () => void {
  let edits = 0;
  /** The other computer writes into one of the notes, and adds one now and then. */
  const writeElsewhere = () => {
    const notes = cloud.sync.rows('lecture_notes').filter(({ title }) => /^Lecture \d+$/.test(String(title)));
    const note = notes[edits++ % notes.length];
    if (!note) return;
    const memo = cloud.sync.rows('note_components').find(({ note_id }) => note_id === note.id);
    if (!memo) return;
    const isNew = edits % 10 === 0;
    const noteId = isNew ? randomUUID() : String(note.id);
    if (isNew)
      cloud.sync.write(EMAIL, 'lecture_notes', noteId, { ...note, title: `From elsewhere ${edits}` });
    const content_text = `Edit ${edits}. ${'And so on. '.repeat(600)}`;
    const id = isNew ? randomUUID() : String(memo.id);
    cloud.sync.write(EMAIL, 'note_components', id, { ...memo, note_id: noteId, content_text });
  };
  /** Whatever the program says while it is being killed. */
  const ask = (work: (page: Page) => Promise<unknown>) => {
    const page = program()?.page;
    if (page) void work(page).catch(() => {});
  };
  const timers = [
    setInterval(writeElsewhere, OTHER_COMPUTER_MS),
    setInterval(
      () =>
        ask((page) =>
          page.evaluate(async (draft) => {
            const [note] = await window.api.lectureNotes.getRecent(1);
            await window.api.automations.runNow(JSON.parse(draft), note?.id ?? '');
          }, JSON.stringify(BY_HAND)),
        ),
      AUTOMATION_MS,
    ),
    setInterval(
      () =>
        ask((page) =>
          page.evaluate(async () => {
            const { state } = await window.api.wiki.getProgress();
            if (state === 'running') return;
            await window.api.wiki.startIngestion({ modelId: 'gpt-large', effort: null, fastMode: false });
          }),
        ),
      AGENT_MS,
    ),
  ];
  return () => {
    for (const timer of timers) clearInterval(timer);
  };
}

/** As the agent does: a page for each note of the batch, and all of them in the index. */
async function buildWiki(codex: ScriptedCodex, turn: ScriptedTurn): Promise<void> {
  const wiki = codex.received.findLast(({ method }) => method === 'thread/start')?.params.cwd as string;
  const titles = [...turn.text.matchAll(/^- Title: (.+)$/gm)].map(([, title = '']) => title);
  const files = titles.map((title) => ({
    path: `lectures/${title.replaceAll(' ', '-')}.md`,
    content: `# ${title}\n\n${turn.text.slice(0, 2000)}\n`,
  }));
  const index = path.join(wiki, 'index.md');
  const before = existsSync(index) ? readFileSync(index, 'utf8') : '# Index\n\n';
  const lines = files
    .map((file) => `- [${file.path}](${file.path})\n`)
    .filter((line) => !before.includes(line));
  files.push({ path: 'index.md', content: before + lines.join('') });
  for (let first = 0; first < files.length; first += 10) {
    await sleep(AGENT_MS / 2);
    const write = { tool: 'write_wiki_files', arguments: { files: files.slice(first, first + 10) } };
    await turn.ask('item/tool/call', { callId: randomUUID(), ...write });
  }
  turn.finish();
}
