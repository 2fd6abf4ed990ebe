/*
 * Plays a recorded lecture into the program while a scripted model writes into the same note as
 * the user. The model's answer is built from the prompt it gets, so its two paragraphs land after
 * a block that is really in the note. The user then types between them, switches the AI off,
 * leaves the note, comes back and accepts. The texts compared before and after a restart show that
 * the order of the lines was stored, too.
 */
import path from 'node:path';
import { expect, test } from 'vitest';
import { cutLecture } from '#tests/lecture.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram({ cloud: true, microphone: true });

const button = (name: string) => program.page.getByRole('button', { name, exact: true });
const body = () => program.page.locator('[data-slate-editor]');
/**
 * U+FEFF is the invisible filler that the editor draws in empty places; left in, it would make
 * equal texts differ.
 */
const lines = () =>
  body()
    .locator('[data-slate-node="element"]')
    .evaluateAll((blocks) => blocks.map((block) => (block.textContent ?? '').replaceAll('\uFEFF', '')));
/**
 * Waits for the focus to arrive, since keys typed earlier would go to another field.
 */
const focused = (name: string) =>
  soon(async () =>
    expect(await program.page.evaluate(() => document.activeElement?.getAttribute('aria-label') ?? '')).toBe(
      name,
    ),
  );

test('while a lecture is recorded the AI writes along, and the user between its lines', async () => {
  const { page } = program;
  const speech = cutLecture(path.join(program.session.folder, 'speech.wav'), 18.2, 28.2);
  await program.signIn();
  program.cloud.models.answer = ({ purpose, prompt }) => {
    // A prompt that already holds the inserted words gets plain text and no tool call; otherwise a
    // further round could insert the two lines again.
    if (purpose !== 'meeting_notes' || prompt.includes('Leaves breathe')) return 'Nothing to do.';
    const [, target] = /data-node-id="([^"]+)"/.exec(prompt) ?? [];
    const content = '<p>Leaves breathe</p><p>through pores</p>';
    return {
      toolCalls: [
        { name: 'richTextEdit', input: { operations: [{ type: 'insertAfter', target, content }] } },
      ],
    };
  };

  await button('New note').first().click();
  await focused('Title');
  await page.keyboard.type('Biology');
  await page.keyboard.press('Enter');
  await focused('Note');
  await page.keyboard.type('Mine');
  await button('Start recording').click();
  await page.getByRole('switch', { name: 'Notetaker AI' }).click();
  await page.getByText('Waiting…').waitFor();
  // Not awaited here: the speech goes on while the note is edited, and has to end before the
  // recording is stopped.
  const said = program.microphone.play(speech);
  await soon(async () => expect(await lines()).toEqual(['Mine', 'Leaves breathe', 'through pores']));

  await body().getByText('Leaves breathe').click();
  // With the caret at the end of "Leaves breathe", Enter opens a line between the two that the AI
  // wrote.
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');
  await page.keyboard.type('as I said');
  // Switched off and left, the AI's lines still wait for the user's word.
  await button('Turn off Notetaker AI').click();
  await button('New note').first().click();
  // Once the button has gone with the note that was left, the next click on it can only meet the
  // one drawn for "Biology" again.
  await button('Accept').waitFor({ state: 'detached' });
  await page.getByRole('treeitem', { name: 'Biology' }).click();
  await button('Accept').click();
  await button('Accept').waitFor({ state: 'detached' });
  await said;
  await button('Stop recording').click();
  await button('Continue recording').waitFor();
  const written = ['Mine', 'Leaves breathe', 'as I said', 'through pores'];
  expect(await lines()).toEqual(written);

  await program.quit();
  await program.start();
  await program.page.getByRole('treeitem', { name: 'Biology' }).click();
  await soon(async () => expect(await lines()).toEqual(written));
  // Accepted lines come back as plain text of the note, without a mark of a suggestion that still
  // waits.
  expect(await program.page.locator('[data-ai-suggestion-id]').count()).toBe(0);
});
