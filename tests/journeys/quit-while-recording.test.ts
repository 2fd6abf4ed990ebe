/*
 * Quits the program by keyboard during a recording while its dialog command fails, then reads from
 * the exit code and the log that the recording was still saved for its note.
 */
import { expect, test } from 'vitest';
import { startHands } from '#tests/hands.ts';
import { withProgram } from '#tests/with-program.ts';

const program = withProgram({ microphone: true });

test('who can’t be asked may still quit during a recording, which is kept', async () => {
  // Status 127 is a shell's "command not found", so no answer comes back.
  program.session.install('zenity', '#!/bin/sh\nexit 127\n');
  const noteId = await program.page.evaluate(async () => {
    const { id } = await window.api.lectureNotes.create({ title: 'Optics', lecture_date: '2026-03-02' });
    await window.api.transcription.startRecording({ noteId: id });
    return id;
  });
  const hands = await startHands();
  await hands.type('Control+q');
  hands.leave();
  expect(await program.ended).toBe(0);
  expect(program.log()).toContain('Nobody could be asked');
  expect(program.log()).toMatch(new RegExp(`Recording saved: .*${noteId}`));
});
