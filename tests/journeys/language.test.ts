/*
 * Checks which language the program shows: after a choice in the settings, after several quick
 * choices, on the next start, and on a system set to Japanese. The program isn't started
 * beforehand, so a test can change the environment first. The second test also writes as an input
 * method does and searches for the result.
 */
import { expect, test } from 'vitest';
import { withProgram } from '#tests/with-program.ts';

const program = withProgram({ isStarted: false });

const heading = (name: string) => program.page.getByRole('heading', { name, exact: true });
const button = (name: string) => program.page.getByRole('button', { name, exact: true }).first();

test('another language shows at once, the last choice wins, and the next start has it from the beginning', async () => {
  await program.start();
  const { page } = program;
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByLabel('Language', { exact: true }).selectOption('한국어');
  await page.keyboard.press('Escape');
  await heading('폴더').waitFor();
  expect(await page.locator('html').getAttribute('lang')).toBe('ko');

  const choose = (languages: string[]) =>
    page.evaluate(async (codes) => {
      // The choices are sent together, without waiting for one before the next. English comes last
      // in the list and has to win, though Korean was asked for in between.
      await Promise.all(codes.map((code) => window.api.storage.set('settings', 'language', code)));
    }, languages);
  await choose(['en', 'ko', 'en']);
  await heading('Folders').waitFor();
  await choose(['de']);
  await heading('Ordner').waitFor();

  await choose(['ko']);
  await heading('폴더').waitFor();
  // Waits for a clean end, so the Korean seen afterwards comes from what was stored.
  expect(await program.quit()).toBe(0);
  await program.start();
  await heading('폴더').waitFor();
});

test('on a Japanese system all begins in Japanese, and what an input method writes is found', async () => {
  const { env } = program.session;
  // The old value is kept because the environment outlives this start. It is put back as soon as
  // the program has started with the Japanese one.
  const { LANG } = env;
  env.LANG = 'ja_JP.UTF-8';
  try {
    await program.start();
  } finally {
    env.LANG = LANG;
  }
  const { page } = program;
  // Compositions are sent through Chromium's protocol, as Playwright's keyboard types finished
  // characters.
  const keyboard = await page.context().newCDPSession(page);
  const write = async (steps: string[], text: string) => {
    // Each step replaces the unfinished text before it, with the caret at its end, and insertText
    // then settles it: “だい”, “第”, “第３”, and at last “第３回”.
    for (const step of steps) {
      const end = step.length;
      await keyboard.send('Input.imeSetComposition', { text: step, selectionStart: end, selectionEnd: end });
    }
    await keyboard.send('Input.insertText', { text });
  };

  await button('新しいノート').click();
  await page.getByPlaceholder('新しいノート').waitFor();
  await write(['だい', '第', '第３'], '第３回');
  // The input method has finished, so this Enter is the writer's own and leads from the title into
  // the text.
  await page.keyboard.press('Enter');
  await write(['こ', 'こう', '光合成'], '光合成');
  await page.getByRole('textbox').filter({ hasText: '光合成' }).waitFor();

  await page.keyboard.press('Control+K');
  const search = page.getByPlaceholder('ノートや操作を検索...');
  await search.and(page.locator(':focus')).waitFor();
  // The title has a full-width ３ and the search an ordinary 3. The search must treat them as
  // equal, yet leave the field as it was typed.
  await write(['だい'], '第3回');
  expect(await search.inputValue()).toBe('第3回');
  await page.getByRole('option', { name: '第３回' }).waitFor();
  await page.keyboard.press('Escape');

  // Also what is open changes.
  await button('設定').click();
  await page.getByLabel('言語', { exact: true }).selectOption('Deutsch');
  // The dialog stays open throughout, so its own name has to change to German under the user's
  // eyes.
  await page.getByRole('dialog', { name: 'Einstellungen' }).waitFor();
  await page.keyboard.press('Escape');
  await heading('Ordner').waitFor();
});
