import { expect, test } from 'vitest';
import { withProgram } from '#tests/with-program.ts';

const program = withProgram();

const heading = (name: string) => program.page.getByRole('heading', { name, exact: true });

test('another language shows at once, the last choice wins, and the next start has it from the beginning', async () => {
  const { page } = program;
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByLabel('Language', { exact: true }).selectOption('한국어');
  await page.keyboard.press('Escape');
  await heading('폴더').waitFor();
  expect(await page.locator('html').getAttribute('lang')).toBe('ko');

  const choose = (languages: string[]) =>
    page.evaluate(async (codes) => {
      await Promise.all(codes.map((code) => window.api.storage.set('settings', 'language', code)));
    }, languages);
  await choose(['en', 'ko', 'en']);
  await heading('Folders').waitFor();
  await choose(['de']);
  await heading('Ordner').waitFor();

  await choose(['ko']);
  await heading('폴더').waitFor();
  expect(await program.quit()).toBe(0);
  await program.start();
  await heading('폴더').waitFor();
});
