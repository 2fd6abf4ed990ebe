/*
 * Takes a quiz through the program's window, from signing in to resuming it after a restart, and
 * checks in `program.cloud` what has arrived there. `addNotes` supplies a transcript and a set of
 * slides, and the sources of the questions lead back to these two later on. `answer` and
 * `position` move through the dialog, while `kept` reads the newest attempt on the cloud's side,
 * so that the two can be compared. The steps form one chain: the counts further down follow from
 * which questions were answered right or wrong before them.
 */
import { globSync, rmSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import type { StudyQuestion } from '#shared/study/study-records.ts';
import { cutLecture } from '#tests/lecture.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const EMAIL = 'ann@example.com';

const program = withProgram({ cloud: true });

const button = (name: string | RegExp) => program.page.getByRole('button', { name });
const text = (words: string | RegExp) => program.page.getByText(words);
async function openQuizzes(): Promise<void> {
  await program.page.getByRole('button', { name: 'Home', exact: true }).first().click();
  await text('Test yourself on your notes').click();
}

async function addNotes(): Promise<void> {
  const { page } = program;
  const talk = cutLecture(path.join(program.session.folder, 'Leaves.m4a'), 0, 18);
  // Spread into a plain array of numbers to be handed to the window, where `new Uint8Array(bytes)`
  // makes bytes of it again.
  const pdf = [...makePdf(['Cells have thin walls.', 'Roots need some water.'])];
  await page.evaluate(async (bytes) => {
    const note = await window.api.lectureNotes.create({ title: 'Cells', lecture_date: '2026-03-02' });
    const file = { noteId: note.id, fileName: 'Cells.pdf', fileData: new Uint8Array(bytes) };
    await window.api.noteComponents.saveSlidesFile(file);
  }, pdf);
  const file = { filePath: talk, fileName: 'Leaves.m4a', language: 'en' };
  // Returning from this call isn't taken as the end: the quiz needs the finished transcript, so
  // the next line waits up to a minute for the message.
  await page.evaluate((one) => window.api.transcription.transcribeAudioFile(one), file);
  await text('Your transcript is ready').waitFor({ timeout: 60_000 });
}

/** The question on the screen, as the service wrote it. */
async function question(): Promise<StudyQuestion> {
  // The heading is the only link between window and cloud: its text is looked up among the stems
  // of the first quiz. No match, or no heading text, ends in the error below instead of a wrong
  // answer being typed.
  const stem = await program.page.getByRole('dialog').getByRole('heading', { level: 2 }).last().textContent();
  const found = program.cloud.study.quizzes[0]?.quiz.questions.find((one) => one.stem === stem);
  if (!found) throw new Error(`No question "${stem}"`);
  return found;
}

/** By keys, and on to the next question. */
async function answer(isRight: boolean): Promise<void> {
  // Read before any key is pressed, because the last Enter moves on and `question` would then find
  // another one.
  const { answer_index, answer_text, type } = await question();
  // Choices are picked by number key, counted from 1. With `answer_index` 0 the right key is 1 and
  // the wrong one 2 - 0 = 2; with index 1 the right key is 2 and the wrong one 2 - 1 = 1. The
  // wrong key thus suits questions whose answer is one of the first two choices.
  if (type === 'short_answer') await program.page.keyboard.type(isRight ? (answer_text ?? '') : 'No idea');
  else await program.page.keyboard.press(String(isRight ? (answer_index ?? 0) + 1 : 2 - (answer_index ?? 0)));
  if (type === 'short_answer') await program.page.keyboard.press('Enter');
  // The verdict has to be there before the next Enter, which would otherwise come while the answer
  // is still being checked.
  await text(isRight ? /^Right$/ : /^Wrong · The answer is/).waitFor();
  await program.page.keyboard.press('Enter');
}

const position = (place: number, of: number) => text(`${place} / ${of}`).waitFor();
/**
 * Looked up anew at every call, so after a retry it means the new attempt and no longer the first
 * one.
 */
const kept = () => program.cloud.study.quizzes[0]?.attempts.at(-1);

async function listenToSource(): Promise<void> {
  await button(/^Transcript at .* View source/).click();
  await program.page.locator('mark').waitFor();
  // The button turning into Pause is the sign that the sound really plays, not merely that the
  // place in the transcript was found.
  await button('Play from here').click();
  await button('Pause').waitFor();
  await program.page.keyboard.press('Escape');
}

async function lookAtSource(): Promise<void> {
  await button(/^p\.\d View source/).click();
  await program.page.getByRole('img', { name: /^p\.\d/ }).waitFor();
  await program.page.keyboard.press('Escape');
}

test('a quiz of one’s notes is taken while it is written, without a network, and found again the next day', async () => {
  const { page } = program;
  await openQuizzes();
  await button('Sign in').click();
  await page.getByPlaceholder('Email address').fill(EMAIL);
  await page.keyboard.press('Enter');
  await text(`We sent a code to ${EMAIL}.`).waitFor();
  await program.typeCode(EMAIL);
  await button(`Personal notes ${EMAIL}`).waitFor();
  await addNotes();

  await openQuizzes();
  await page.getByRole('textbox', { name: 'Search notes and folders' }).fill('lea');
  await button(/^Leaves.*Recording/).click();
  await button('Clear search').click();
  await button(/^Cells.*PDF/).click();
  await button('Continue with 2 notes').click();
  for (const kind of ['True or false', 'Short answer', 'Essay']) await button(kind).click();
  // Does nothing until the cloud reaches the question that is held back; from then on it lets the
  // writing go on.
  let writeRest = () => {};
  // Holds back the second question (index 1) with a promise. For other indexes the result is
  // `false`, so they are written without a wait.
  program.cloud.study.beforeQuestion = (index) =>
    index === 1 &&
    new Promise<void>((resolve) => {
      writeRest = resolve;
    });
  await button('Make a quiz').last().click();
  await position(1, 5);
  await answer(true);
  await text('Writing the next question…').waitFor();
  // It goes on being written behind the closed dialog, and is waited for when it is opened again.
  await page.keyboard.press('Escape');
  await button('Choose notes').click();
  await button('Your quizzes').click();
  await button(/^Which word.*1 of 5 answered/).click();
  await text('Writing the next question…').waitFor();
  // The path holds the id of the attempt, so it can be put together only once the quiz has been
  // started.
  const answers = `/ai/study/attempts/${kept()?.id}/answers`;
  program.cloud.disturb(answers, 'drop', 1000);
  // Let go only after the answers' path is disturbed, so that what is answered from the second
  // question on doesn't reach the cloud.
  writeRest();
  await button('O, True').waitFor();
  await answer(false);
  await position(3, 5);
  await answer(false);
  await position(4, 5);
  // One key point alone is typed, which is why the essay is judged "Partly right" further down,
  // and not right.
  const [point = ''] = (await question()).key_points ?? [];
  await page.keyboard.type(point);
  await page.keyboard.press('Control+Enter');
  await text("Couldn't save your answers.").waitFor();
  // Three more answers were given since the network went, yet the cloud still counts just the
  // first.
  expect(kept()?.answered_count).toBe(1);
  await page.keyboard.press('Escape');

  // The network has to be back before the quiz is opened again, since checking the essay and
  // sending the earlier answers both need it.
  program.cloud.calm(answers);
  await button(/1 of 5 answered/).click();
  // What was said without the network counts, and nothing of the essay is lost.
  await position(4, 5);
  expect(await page.getByPlaceholder('Write your answer').inputValue()).toBe(point);
  await button('Check').click();
  await text('Partly right').waitFor();
  await button('Next question').click();
  // Questions one and five are right, two and three wrong, and four partly right. That makes the 2
  // of 5 below, and leaves the 3 questions of the retry.
  await answer(true);
  await text('2 / 5').waitFor();
  // Polled, because the answers held back earlier may arrive after the result is on the screen.
  await expect.poll(() => kept()?.answered_count).toBe(5);

  await button(/^Wrong 3\./).click();
  await listenToSource();
  await button('See results').click();
  await button('Retry 3 questions').click();
  await position(1, 3);
  await answer(true);
  await position(2, 3);
  await answer(true);
  await position(3, 3);
  // `kept` now means the retry. Its two answers must have arrived before the program quits, and
  // the third question stays open so that there is something to resume.
  await expect.poll(() => kept()?.answered_count).toBe(2);
  await program.quit();

  // As on another computer, which has the notes but not their files.
  const files = path.join(program.userData, 'data', 'storage', 'stores', '*', '{recordings,slides}', '*');
  // Looked for while the program is stopped. Two files are expected, one recording and one slide
  // file; the count also guards against a pattern that finds nothing and would make the removal
  // below empty.
  const there = globSync(files);
  expect(there).toHaveLength(2);
  for (const file of there) rmSync(file);
  await program.start();
  await openQuizzes();
  await button('Your quizzes').click();
  await button(/2 of 3 answered/).click();
  await position(3, 3);
  // Back from the third question to the second, whose source is in the transcript; one further
  // back is the first, whose source is a page of the slides.
  await button('Previous').click();
  await listenToSource();
  await button('Previous').click();
  await lookAtSource();

  // A note has the form, too. It gives way to a chat that opens beside it.
  await program.page.getByRole('button', { name: 'Close', exact: true }).first().click();
  await program.page.getByRole('treeitem', { name: 'Leaves' }).click();
  await program.page.getByRole('button', { name: 'Quiz', exact: true }).click();
  // A quiz that is written while another one is taken waits until that is closed.
  program.cloud.study.beforeQuestion = (index) =>
    index === 0 &&
    new Promise<void>((resolve) => {
      writeRest = resolve;
    });
  // Nothing of this quiz is written yet, as its very first question is held back, so there is time
  // to open the older one in front of it.
  await button('Make a quiz').click();
  await button('Your quizzes').click();
  await button(/2 of 3 answered/).click();
  await position(3, 3);
  writeRest();
  await expect.poll(() => program.cloud.study.quizzes[0]?.quiz.writing).toBe(false);
  await program.page
    .getByRole('button', { name: 'Make a quiz', includeHidden: true })
    .waitFor({ state: 'attached' });
  // Still the third question of the older quiz: the finished one hasn't pushed itself in front. It
  // shows its own first question after the Escape below.
  await position(3, 3);
  await program.page.keyboard.press('Escape');
  await text(/^1 \/ \d$/).waitFor();
  await program.page.keyboard.press('Escape');
  // Not the sidebar's, which is there before the note is.
  await program.page.getByRole('main').getByRole('button', { name: 'Chat', exact: true }).click();
  await program.page.getByPlaceholder('Ask about this note...').waitFor();
  // `findSideways` returns class names and not just a count, so a failure tells which elements are
  // too wide. It is tried repeatedly, because the layout may still be moving while the chat opens.
  await soon(async () => expect(await program.page.evaluate(findSideways)).toEqual([]));
});

/** Runs in the window. What has to be scrolled to the side. */
const findSideways = () =>
  [...document.querySelectorAll('*')]
    .filter((element) => ['auto', 'scroll'].includes(getComputedStyle(element).overflowX))
    .filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth)
    .map(({ className }) => className);
