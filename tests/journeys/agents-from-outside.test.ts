/*
 * Plays an outside agent that works on a note while the user types in it. Allowing the agent
 * writes a skill and a rule into the home folder; the test takes the command from the skill and
 * runs it as a process of its own, with `call` parsing the JSON it prints. Writes carry the
 * `updated_hlc` of the read they are based on, so a stale one is refused and has to be read again.
 * At the end the permission is withdrawn and the folders are compared with how they were before.
 */
import { execFile } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import type { NoteComponent } from '#shared/notes/note-component.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const run = promisify(execFile);
const program = withProgram({ cloud: true });

const home = () => program.session.env.HOME as string;
const codex = () => path.join(home(), '.codex');
const body = () => program.page.locator('[data-slate-editor]');
const lines = () =>
  body()
    .locator('[data-slate-node="element"]')
    .evaluateAll((blocks) => blocks.map((block) => (block.textContent ?? '').replaceAll('\uFEFF', '')));

/** The files that other programs find at their start. */
const settingsOfOthers = () =>
  Object.fromEntries(
    ['.codex', '.agents']
      .map((name) => path.join(home(), name))
      .filter((folder) => existsSync(folder))
      .flatMap((folder) => readdirSync(folder, { recursive: true, withFileTypes: true }))
      .filter((entry) => entry.isFile())
      .map((entry) => path.join(entry.parentPath, entry.name))
      .map((file) => [file, readFileSync(file, 'utf8')]),
  );

test('an agent that the user allows writes into the note in which they are typing', async () => {
  const { page, session, userData } = program;
  mkdirSync(codex());
  writeFileSync(path.join(codex(), 'config.toml'), 'model = "gpt-5"\n');
  // Taken after the user's own `config.toml` is written and before the agent is allowed. The
  // comparison at the end thus shows both that this file is unchanged and that what was added is
  // gone.
  const before = settingsOfOthers();
  await program.signIn();
  const setAllowed = (allowed: boolean) =>
    page.evaluate((to) => window.api.agentConnections.setAllowed('codex', to), allowed);
  expect((await setAllowed(true)).apps.find(({ choice }) => choice === 'codex')).toMatchObject({
    installed: true,
    connected: true,
  });

  // The agent finds the command in the skill, and may run just that one.
  const skill = readFileSync(path.join(home(), '.agents/skills/orvo/SKILL.md'), 'utf8');
  // Takes what stands between the backticks, without the quotes that may surround it: a path with
  // a space, written as `"/a b/orvo"`, becomes `/a b/orvo`, which `execFile` needs without quotes.
  const [, command = ''] = /command is `"?([^`"]+)"?`/.exec(skill) ?? [];
  expect(readFileSync(path.join(codex(), 'rules/orvo.rules'), 'utf8')).toContain(JSON.stringify(command));
  // Rejects when the command exits with an error, and the error's message includes what was
  // written to stderr. The `toThrow` checks below depend on that.
  const orvo = async (...args: string[]) =>
    (await run(command, args, { env: { ...session.env, CODEX_THREAD_ID: '1' }, cwd: session.folder })).stdout;
  const call = async (...args: string[]) => JSON.parse(await orvo('call', ...args));
  // The command is first run once this file is there.
  await soon(() => expect(existsSync(path.join(userData, 'api-port.json'))).toBe(true));
  expect(await orvo('guide')).toContain('noteComponents:writeMarkdown(id: string, markdown: any');

  await page.getByRole('button', { name: 'New note', exact: true }).first().click();
  await page.keyboard.type('Budget 2027');
  await page.keyboard.press('Enter');
  await page.keyboard.type('Rent');
  const [note] = await soon(async () => {
    const found: LectureNote[] = await call('lectureNotes:search', 'Budget 2027');
    expect(found).toHaveLength(1);
    return found;
  });
  const text = await soon(async () => {
    const components: NoteComponent[] = await call('noteComponents:getByNoteId', note?.id ?? '');
    const found = components.find(({ content_text }) => content_text?.includes('Rent'));
    expect(found).toBeDefined();
    return found as NoteComponent;
  });
  const read = () => call('noteComponents:getMarkdown', text.id);
  // Appends to the markdown of one particular read and hands back that read's `updated_hlc`.
  // Passing a newer one with older markdown would defeat the check for conflicts.
  const write = ({ markdown, updated_hlc }: { markdown: string; updated_hlc: string }) =>
    call('noteComponents:writeMarkdown', text.id, `${markdown.trim()}\n\nFrom the agent`, updated_hlc);
  // Kept on purpose while more is typed. Once a new read shows `heating`, this one is out of date,
  // and writing it must fail instead of removing those words.
  const old = await read();
  await page.keyboard.type(' and heating');
  await soon(async () => expect((await read()).markdown).toContain('heating'));
  await expect(write(old)).rejects.toThrow('SUMMARY_CONTENT_CONFLICT');
  // Not awaited here, so that the writes below meet a note that is still changing: 46 characters,
  // 30 ms apart, take about 1.4 seconds.
  const typed = page.keyboard.type(', water, light, and whatever else a flat wants', { delay: 30 });
  // Reads afresh for each try, as a refused `updated_hlc` would be refused again. Both success and
  // any other error end the loop; in the second case, or after 50 conflicts, the comparison of the
  // lines below fails.
  for (let tries = 0; tries < 50; tries++) {
    const isWritten = await write(await read()).then(
      () => true,
      (error) => !String(error).includes('SUMMARY_CONTENT_CONFLICT'),
    );
    if (isWritten) break;
  }
  await typed;
  const both = ['Rent and heating, water, light, and whatever else a flat wants', 'From the agent'];
  // Checks the editor and the stored markdown separately, since either could lack the agent's line
  // or some of the typed words.
  await soon(async () => expect(await lines()).toEqual(both));
  await soon(async () => expect((await read()).markdown.trim()).toBe(both.join('\n\n')));

  // Whoever leaves an account waits for what runs in it, and this call must not be part of that.
  expect(await call('auth:signOut')).toMatchObject({ success: true });
  const { apps } = await setAllowed(false);
  expect(apps.find(({ choice }) => choice === 'codex')?.lastUsed?.at).toBeGreaterThan(0);
  expect(settingsOfOthers()).toEqual(before);
  await program.quit();
  // The command is still in place after quitting, but has to say why it cannot answer.
  await expect(orvo('guide')).rejects.toThrow("Orvo isn't running");
});
