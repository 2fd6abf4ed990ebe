/*
 * Edits one saved automation in the settings by mouse, keyboard and Korean input, and finally
 * reads back what was stored. `order` turns the grips on the screen into a list, which each move
 * is checked against, and `drag` makes the moves by mouse. The parts build on each other: a step's
 * place or text from one part is what the next starts with, up to the comparison of the saved
 * steps.
 */
import { expect, test } from 'vitest';
import type { AutomationStep } from '#shared/automations/program.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const EMAIL = 'ann@example.com';
const program = withProgram({ cloud: true });

/**
 * The label is the text itself, so the grip of a step can be found by what it writes, as in `Move
 * “{{item}}”`.
 */
const write = (id: string, text: string): AutomationStep => ({
  kind: 'tool',
  id,
  label: text,
  service: 'orvo',
  tool: 'orvo_append_to_note',
  args: { text },
});

/**
 * `s2` repeats over the result of `s1` and therefore has to stay below it, which the refused drag
 * relies on. `s4` depends on no other step and can move freely into the repeat and out.
 */
const STEPS: AutomationStep[] = [
  { kind: 'ai', id: 's1', label: 'Questions', gives: 'questions', instruction: 'List them', output: 'list' },
  { kind: 'repeat', id: 's2', label: 'Each', over: '{{s1}}', steps: [write('s3', '{{item}}')] },
  write('s4', 'Done'),
];

test('steps are dragged into a repeat and out again, words typed in Korean, and a service connected beside them', async () => {
  const { page, cloud } = program;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const grip = (label: string) => button(`Move “${label}”`);
  /** By the steps' order on the screen; those inside the repeat are indented. */
  const order = () =>
    page.getByRole('button', { name: /^Move “/ }).evaluateAll((grips) => {
      // The leftmost grip marks the outer level; one more than 20 pixels to its right counts as
      // inside the repeat. At least one step must therefore stand outside, which the repeat itself
      // does.
      const left = Math.min(...grips.map((one) => one.getBoundingClientRect().left));
      return grips.map((one) => {
        const isInside = one.getBoundingClientRect().left > left + 20;
        // `Move “` has 6 characters and the closing quote is the last, so `Move “Done”` becomes
        // `Done`, or `> Done` inside the repeat.
        return (isInside ? '> ' : '') + one.getAttribute('aria-label')?.slice(6, -1);
      });
    });
  const drag = async (label: string, above: string) => {
    const middle = async (one: string) => {
      const box = await grip(one).boundingBox();
      if (!box) throw new Error(`No grip of ${one}`);
      return { x: box.x + box.width / 2, y: box.y + box.height / 2, top: box.y };
    };
    const from = await middle(label);
    await page.mouse.move(from.x, from.y);
    await page.mouse.down();
    // Measured only after the press, since taking hold of a step may already shift the others.
    const to = await middle(above);
    // Aims 6 pixels above the top of the target's grip, so that the step lands before it and not
    // after. The move is split into 8 so that the page sees a drag on its way and not one jump.
    await page.mouse.move(to.x + 40, to.top - 6, { steps: 8 });
    // What is dragged follows the pointer, also in a dialog.
    const shown = await page.getByText(label, { exact: true }).last().boundingBox();
    expect(Math.abs((shown?.x ?? 0) - to.x)).toBeLessThan(100);
    await page.mouse.up();
  };

  await program.signIn(EMAIL);
  await page.evaluate(
    (steps) =>
      window.api.automations.save({
        name: 'Ask again',
        trigger: 'summary.saved',
        enabled: true,
        program: { steps: JSON.parse(steps) },
      }),
    JSON.stringify(STEPS),
  );
  await page.evaluate(() =>
    window.dispatchEvent(new CustomEvent('orvo:open-settings', { detail: 'automations' })),
  );
  await button('Ask again').click();
  // Until then its picture takes the presses.
  await page.waitForFunction(() => !document.documentElement.matches(':active-view-transition'));

  await soon(async () => expect(await order()).toEqual(['Questions', 'Each', '> {{item}}', 'Done']));
  await drag('Done', '{{item}}');
  await soon(async () => expect(await order()).toEqual(['Questions', 'Each', '> Done', '> {{item}}']));
  await drag('Done', 'Each');
  await soon(async () => expect(await order()).toEqual(['Questions', 'Done', 'Each', '> {{item}}']));
  // The refused move has to leave the order as it was, which is checked once the message is on the
  // screen.
  await drag('Each', 'Questions');
  await page.getByText('“Each” uses the result of “Questions”, so it has to come later.').waitFor();
  expect(await order()).toEqual(['Questions', 'Done', 'Each', '> {{item}}']);

  // From above the repeat, the first press takes the step into it as its first, the second puts it
  // behind `{{item}}`. The second press comes without a new `focus()`, so it fails if the move
  // loses the focus.
  await grip('Done').focus();
  await page.keyboard.press('ArrowDown');
  await soon(async () => expect(await order()).toEqual(['Questions', 'Each', '> Done', '> {{item}}']));
  // The keyboard is still at the step.
  await page.keyboard.press('ArrowDown');
  await soon(async () => expect(await order()).toEqual(['Questions', 'Each', '> {{item}}', '> Done']));

  // Playwright's keyboard has no unfinished input, so the composition is sent through the
  // browser's own protocol.
  const browser = await page.context().newCDPSession(page);
  await button('Done').click();
  await page.keyboard.press('Control+A');
  // One syllable in its three stages. Each replaces the one before, and `insertText` then settles
  // it; the step must end up as a single `끝`, without remains of `ㄲ` or `끄`. Selecting all
  // beforehand makes it replace `Done`.
  for (const text of ['ㄲ', '끄', '끝']) {
    await browser.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
  }
  await browser.send('Input.insertText', { text: '끝' });
  await page.keyboard.press('Control+Enter');
  await button('끝').waitFor();

  await button('Add a step').click();
  const slack = page.getByRole('menuitem', { name: 'Send a Slack message' });
  expect(await slack.textContent()).toContain('not connected');
  cloud.slack.connect(EMAIL);
  // The user is back from the browser.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  // Waits for the same entry to lose its disabled mark, so the menu has to notice the new
  // connection while it is open.
  await slack.and(page.locator(':not([data-disabled])')).click();
  await page.getByRole('combobox', { name: 'Choose: channel' }).click();
  await page.getByRole('option', { name: '#general' }).click();

  // Pressed at once: what is still being typed is saved, too.
  await button('Add a step').click();
  await page.getByRole('menuitem', { name: 'Write with AI' }).click();
  await button('What should AI write?').click();
  await page.keyboard.type('List open points');
  // By force, as it only becomes ready by the press itself.
  await button('Save').click({ force: true });
  // Gives undefined when no automation is stored, which the comparison turns into an empty list
  // and then tries again.
  const saved = () =>
    page.evaluate(async () => JSON.stringify((await window.api.automations.list())[0]?.program.steps));
  // Arrays must match in length too, so exactly these four steps are stored, with `s4` behind `s3`
  // in the repeat. Nobody typed the Slack message: `{{note.summary}}` was filled in with the step.
  await soon(async () =>
    expect(JSON.parse((await saved()) ?? '[]')).toMatchObject([
      { id: 's1' },
      { id: 's2', steps: [{ id: 's3' }, { id: 's4', args: { text: '끝' } }] },
      { service: 'slack', args: { channel_id: 'C0GENERAL', message: '{{note.summary}}' } },
      { kind: 'ai', instruction: 'List open points' },
    ]),
  );
});
