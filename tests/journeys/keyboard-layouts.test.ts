/*
 * Types on real key positions under a Russian and then a Greek layout, and checks that shortcuts
 * still work there. For each layout it makes a note, writes two letters, copies and pastes them,
 * searches for them, and opens and closes the dialog of Control+K. The layout belongs to the whole
 * display and has to be put back at the end.
 */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { startHands } from '#tests/hands.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram();

test('the keys of the program and of texts work where other letters stand on them', async () => {
  const { page } = program;
  const body = page.locator('[data-slate-editor]');
  const hands = await startHands();
  try {
    for (const [layout, letters] of [
      ['ru', 'фи'],
      ['gr', 'αβ'],
    ] as const) {
      await page.getByRole('button', { name: 'New note', exact: true }).first().click();
      // The text of the note before must be gone, or the letters would be typed into it.
      await soon(async () => expect((await body.innerText()).trim()).toBe(''));
      await body.click();
      execFileSync('setxkbmap', [layout]);
      // The names stand for places on the keyboard: the keys A and B write “фи” in Russian and
      // “αβ” in Greek.
      await hands.type('A', 'B');
      await soon(async () => expect((await body.innerText()).trim()).toBe(letters));
      // ArrowRight drops the selection and goes to its end, so the two pastes add to the letters
      // instead of replacing them: “фи” becomes “фифифи”, in which the search then finds three.
      await hands.type('Control+A', 'Control+C', 'ArrowRight', 'Control+V', 'Control+V');
      await soon(async () => expect((await body.innerText()).trim()).toBe(letters.repeat(3)));
      await hands.type('Control+F');
      await page.locator('input:focus').waitFor();
      await hands.type('A', 'B');
      await page.getByText('1 of 3').waitFor();
      await hands.type('Escape', 'Control+K');
      await page.getByRole('dialog').waitFor();
      await hands.type('Escape');
      await page.getByRole('dialog').waitFor({ state: 'detached' });
    }
  } finally {
    // Runs after a failure too, so that what follows on this display gets its usual keys back.
    execFileSync('setxkbmap', ['us']);
    hands.leave();
  }
});
