/*
 * Turns links into notes: the captions of a video, and the sound of a reel that is transcribed.
 * Before the program is used, prepare makes a short film with ffmpeg and enters it, with the
 * captions, in the media sites of the test cloud. The first test goes through the dialog and then
 * reads the stored notes back; the second calls window.api for a reel behind a login and waits for
 * the message about it.
 */
import { execFileSync } from 'node:child_process';
import path from 'node:path';
import { expect, test } from 'vitest';
import { parseTranscriptEntries } from '#shared/transcript/stored.ts';
import { type Lecture, readLecture, wordErrorRate } from '#tests/lecture.ts';
import { withProgram } from '#tests/with-program.ts';

/** The lecturer alone. */
const [opening] = readLecture().turns as [Lecture['turns'][number]];

const program = withProgram({
  cloud: true,
  prepare({ cloud, session }) {
    const film = path.join(session.folder, 'reel.mp4');
    const lecture = path.join(import.meta.dirname, '../fixtures/lecture/lecture.flac');
    // A plain gray picture of 64 by 64 at five frames a second keeps the film small. This source
    // has no end of its own, so the options on the next line have to end the film.
    const picture = ['-f', 'lavfi', '-i', 'color=gray:s=64x64:r=5'];
    // Standing after both inputs, -t limits the output: the film stops where the first turn ends,
    // and so holds the words of opening alone.
    const sound = ['-i', lecture, '-t', String(opening.to), '-shortest'];
    // With -y an existing film is overwritten without a question that would wait for an answer. A
    // failing ffmpeg throws here, before a test can run on a broken film.
    execFileSync('ffmpeg', ['-v', 'error', '-y', ...picture, ...sound, film]);
    // The test expects the quoted part as the note's title, with its full stops kept: neither the
    // one after “fall” nor the one in 1.5 may cut it short.
    cloud.mediaSites.reels.Leaf_1 = {
      title: 'Ann on Instagram: “Why leaves fall. In 1.5 steps”',
      film,
      appearsAfterMs: 700,
    };
    cloud.mediaSites.reels.Private_2 = { title: 'Login', film, isBehindLogin: true };
    cloud.mediaSites.videos['leaves-2026'] = {
      title: 'Leaves in autumn',
      captions: {
        de: { name: 'Deutsch', events: [] },
        en: {
          name: 'English',
          events: [{ tStartMs: 0, dDurationMs: 2000, segs: [{ utf8: 'Leaves fall.' }] }],
        },
      },
    };
  },
});

const LONG = { timeout: 120_000 };
/**
 * The names must match exactly, since “Instagram” is also part of “YouTube and Instagram”.
 */
const button = (name: string) => program.page.getByRole('button', { name, exact: true });

test('a video’s captions and the sound of a reel become notes', async () => {
  const { page } = program;
  await button('YouTube and Instagram').click();
  // The right id on a foreign host has to be refused. The short form of the link, with a time
  // added, is accepted next.
  await page.getByPlaceholder('Paste a YouTube link').fill('https://example.com/watch?v=leaves-2026');
  await page.keyboard.press('Enter');
  await page.getByText("This isn't a link to a YouTube video.").waitFor();
  await page.getByPlaceholder('Paste a YouTube link').fill('https://youtu.be/leaves-2026?t=3');
  await page.keyboard.press('Enter');
  // Of the two caption languages English is expected to be chosen already; the German one has no
  // events.
  await page.getByRole('combobox', { name: 'Caption language: English' }).waitFor();
  await button('Import captions').click();
  await page.getByText('Leaves fall.').waitFor(LONG);

  await button('Home').click();
  await button('YouTube and Instagram').click();
  await button('Instagram').click();
  await page
    .getByPlaceholder('Paste an Instagram link')
    .fill('https://www.instagram.com/ann/reel/Leaf_1/?x=1');
  await button('Transcribe').click();
  await page.getByText('Your transcript is ready').first().waitFor(LONG);
  // Behind the dialog that has told how far it was.
  await expect
    .poll(() => page.locator('[data-note-title]').inputValue(), LONG)
    .toBe('Why leaves fall. In 1.5 steps');

  // Reads the transcript of each note in one go, paired with the title. By now there are two kinds
  // of note, from captions and from sound, so the title picks the right one below.
  const notes = await page.evaluate(async () => {
    const { lectureNotes, noteComponents } = window.api;
    return Promise.all(
      (await lectureNotes.getAll()).map(async ({ id, title }) => {
        const parts = await noteComponents.getByNoteId(id);
        return [title, parts.find((part) => part.component_type === 'transcript')?.content_text] as const;
      }),
    );
  });
  const transcript = notes.find(([title]) => title === 'Why leaves fall. In 1.5 steps')?.[1];
  const heard = parseTranscriptEntries(transcript).flatMap((line) => line.segments ?? []);
  // Compared with the first turn alone, as the film was cut there.
  expect(wordErrorRate(opening.text, heard.map(({ text }) => text).join(' '))).toBeLessThan(0.2);
  // The page had a window of its own, which is gone.
  expect(program.pages().filter((one) => one.url().includes('/reel/'))).toEqual([]);
});

test('a reel that only its followers see is told of', async () => {
  // This address has neither a user's name nor a closing slash, unlike the one in the test above,
  // which also carried a query.
  await program.page.evaluate(() =>
    window.api.instagram.transcribeAudio({
      url: 'https://www.instagram.com/reel/Private_2',
      language: 'en',
      diarizationEnabled: false,
    }),
  );
  await program.page.getByText("Couldn't download the reel's audio").first().waitFor(LONG);
});
