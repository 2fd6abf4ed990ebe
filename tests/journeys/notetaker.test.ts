import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type DesktopSession, startDesktopSession } from '#tests/desktop-session.ts';
import { cutLecture } from '#tests/lecture.ts';
import { type Program, startProgram, writeServices } from '#tests/program.ts';
import { type Cloud, startCloud } from '#tests/services/cloud.ts';
import { type SoundServer, startSoundServer } from '#tests/services/sound-server.ts';

const EMAIL = 'ann@example.com';

let session: DesktopSession;
let sound: SoundServer;
let cloud: Cloud;
let program: Program;

beforeAll(async () => {
  sound = await startSoundServer();
  cloud = await startCloud();
  session = await startDesktopSession();
  writeServices(session, cloud.settings);
  await start();
});
afterAll(async () => {
  await program?.kill();
  await session?.stop();
  await cloud?.stop();
  await sound?.stop();
});

async function start(): Promise<void> {
  program = await startProgram(session, { env: sound.env });
  program.page.setDefaultTimeout(40_000);
}

const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 40_000, interval: 50 });
const button = (name: string) => program.page.getByRole('button', { name, exact: true });
const body = () => program.page.locator('[data-slate-editor]');
const lines = () =>
  body()
    .locator('[data-slate-node="element"]')
    .evaluateAll((blocks) => blocks.map((block) => (block.textContent ?? '').replaceAll('\uFEFF', '')));
const focused = (name: string) =>
  soon(async () =>
    expect(await program.page.evaluate(() => document.activeElement?.getAttribute('aria-label') ?? '')).toBe(
      name,
    ),
  );

test('while a lecture is recorded the AI writes along, and the user between its lines', async () => {
  const { page } = program;
  const microphone = await sound.addMicrophone('desk-mic', 'Desk microphone');
  const speech = cutLecture(path.join(session.folder, 'speech.wav'), 18.2, 28.2);
  await page.evaluate((email) => window.api.auth.sendCode(email), EMAIL);
  const code = cloud.accounts.codeFor(EMAIL) ?? '';
  await page.evaluate(([email, token]) => window.api.auth.verifyCode(email, token), [EMAIL, code] as const);
  await button(EMAIL).waitFor();
  cloud.models.answer = ({ purpose, prompt }) => {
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
  const said = microphone.play(speech);
  await soon(async () => expect(await lines()).toEqual(['Mine', 'Leaves breathe', 'through pores']));

  await body().getByText('Leaves breathe').click();
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');
  await page.keyboard.type('as I said');
  // Switched off and left, the AI's lines still wait for the user's word.
  await button('Turn off Notetaker AI').click();
  await button('New note').first().click();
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
  await start();
  await program.page.getByRole('treeitem', { name: 'Biology' }).click();
  await soon(async () => expect(await lines()).toEqual(written));
  expect(await program.page.locator('[data-ai-suggestion-id]').count()).toBe(0);
});
