/*
 * Lets a Codex and a Claude of the user's own write summaries, both played by scripted services.
 * They are started while the program is being prepared, because their settings and shell belong to
 * its surroundings from the start. Each is first signed in and turned on in the settings, then
 * picked as the model for a fresh note. The answers depend on the text of that note, so a right
 * one proves that the note has reached the model. Quitting must end the Codex process as well.
 */
import { afterEach, expect, test } from 'vitest';
import type { NoteComponent } from '#shared/notes/note-component.ts';
import { nodeProgram } from '#tests/node-program.ts';
import { type ClaudeService, startClaude } from '#tests/services/claude.ts';
import { type ScriptedCodex, startCodex } from '#tests/services/codex.ts';
import { soon, withProgram } from '#tests/with-program.ts';

let codex: ScriptedCodex;
let claude: ClaudeService;

const program = withProgram({
  async prepare({ session, store }) {
    codex = await startCodex();
    claude = await startClaude();
    store('services', claude.settings);
    // A browser whose user agrees to everything.
    const browser = nodeProgram('fetch(process.argv[2]).then((page) => page.text());\n');
    session.install('xdg-open', browser);
    // The scripted Codex is brought into the program's environment by way of this shell.
    session.env.SHELL = codex.shell;
  },
});
// Either may be missing if the preparation failed halfway.
afterEach(async () => {
  await codex?.remove();
  await claude?.stop();
});

/** Answers the summary that the chosen model writes. */
function summarize(modelId: string): Promise<string | null | undefined> {
  // The function runs in the page and sees none of the test's variables, so the model is handed
  // over as an argument.
  return program.page.evaluate(async (modelId) => {
    const { api } = window;
    await api.storage.set('modelPreferences', 'summary', { modelId });
    const { id: noteId } = await api.lectureNotes.create({ title: 'Biology', lecture_date: '2026-03-02' });
    await api.noteComponents.create({
      note_id: noteId,
      component_type: 'memo',
      title: 'Memo',
      content_text: 'Cells divide.',
    });
    // Both listeners stand before the summary is asked for; a quick end would be missed otherwise.
    // An error rejects, so the test fails with its message and not with a timeout.
    const done = new Promise<void>((resolve, reject) => {
      api.noteComponents.onSummaryDone(() => resolve());
      api.noteComponents.onSummaryError(({ error }) => reject(new Error(error)));
    });
    const contexts = { memo: true, transcript: false, slide: false, meeting_notes: false };
    await api.noteComponents.streamSummary({ noteId, contexts });
    await done;
    const components: NoteComponent[] = await api.noteComponents.getByNoteId(noteId);
    // Undefined when no summary was stored, which the expectations of the test then refuse.
    return components.find((one) => one.component_type === 'summary')?.content_text;
  }, modelId);
}

test('the user’s own Codex and Claude write summaries, and end with the program', async () => {
  const { page } = program;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const turnOn = async (name: string) => {
    const choice = page.getByRole('switch', { name });
    await choice.click();
    // Its models are there once it can be turned again.
    await soon(async () =>
      expect([await choice.isChecked(), await choice.isEnabled()]).toEqual([true, true]),
    );
    // Closes the settings, which would cover the button that is needed next.
    await page.keyboard.press('Escape');
  };
  // Without a way of signing in the page has to show the command for it; the check is repeated
  // once there is one.
  codex.authMethod = null;
  await button('Settings').click();
  await button('Codex').click();
  await page.getByText('codex login').waitFor();
  codex.authMethod = 'chatgpt';
  await button('Check again').click();
  await turnOn('Use Codex models');
  // "Codex knows nothing" would show that the model was asked without the memo.
  codex.act = (turn) => {
    turn.say(turn.text.includes('Cells divide.') ? 'Codex on cells' : 'Codex knows nothing');
    turn.finish();
  };
  expect(await summarize('codex/gpt-large')).toContain('Codex on cells');

  await button('Settings').click();
  await button('Claude').click();
  await button('Sign in').click();
  await turnOn('Use Claude models');
  claude.answer = (body) => [JSON.stringify(body).includes('Cells divide.') ? 'Claude on cells' : 'Nothing'];
  expect(await summarize('claude/sonnet')).toContain('Claude on cells');

  // Taken before quitting, to wait for the end of this very process. If it outlived the program,
  // the test would run into its timeout.
  const server = codex.servers.at(-1);
  expect(await program.quit()).toBe(0);
  await server?.ended;
});
