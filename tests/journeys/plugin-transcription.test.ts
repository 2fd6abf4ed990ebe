/*
 * Shows that a live recording goes before the work of a plugin. The plugin is given an hour of
 * speech, and the recording starts when its first segment has come, so the two really compete. The
 * lecture must then be written down while the plugin's request ends with an error. That error
 * comes long after the first answer, so it is left in a global of the plugin's page and read from
 * there.
 */
import { execFileSync } from 'node:child_process';
import path from 'node:path';
import { expect, test } from 'vitest';
import { cutLecture } from '#tests/lecture.ts';
import { pluginFolder } from '#tests/plugin-folder.ts';
import { inPlugin, installPlugin } from '#tests/plugins.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram({ microphone: true });

test('a lecture is written down, though a plugin was transcribing an hour', async () => {
  const { page, session, microphone } = program;
  const speech = cutLecture(path.join(session.folder, 'speech.wav'), 18.2, 28.2);
  const hour = path.join(session.folder, 'hour.wav');
  // The piece is 28.2 − 18.2 = 10 seconds long. Looping it 359 times after the first pass makes
  // 360 × 10 = 3600 seconds, and copying the stream spares encoding them.
  execFileSync('ffmpeg', ['-v', 'error', '-stream_loop', '359', '-i', speech, '-c', 'copy', hour]);
  await installPlugin(program, `${pluginFolder('complete')}/manifest.json`);
  await page.evaluate(() => window.api.plugins.setEnabled('com.example.complete', true));
  // The decoder would open an address, too.
  const transcribe = (filePath: string, until: string) =>
    inPlugin(
      program,
      `(orvo) => new Promise((resolve) => {
        const request = { requestId: 'hour', filePath: ${JSON.stringify(filePath)}, language: 'en' };
        orvo.transcription.transcribeFile(request, {
          ${until}: () => resolve('${until}'),
          onError: (error) => {
            globalThis.ended = error.code;
            resolve(error.code);
          },
        });
      })`,
    );
  // Refused by the check of the request, before a decoder has seen the address.
  expect(await transcribe('http://127.0.0.1/?notes', 'onStart')).toBe('INVALID_REQUEST');
  // Settles at the first segment. The request goes on, and its later error can no longer change
  // this answer, only set the global.
  expect(await transcribe(hour, 'onSegment')).toBe('onSegment');

  const noteId = await page.evaluate(async () => {
    const { id } = await window.api.lectureNotes.create({ title: 'Live', lecture_date: '2026-03-02' });
    await window.api.transcription.startRecording({ noteId: id, lectureLanguage: 'en' });
    return id;
  });
  await microphone.play(speech);
  // The content is JSON, so a mere non-empty text could be an empty list; more than 50 characters
  // need something said.
  await soon(async () => {
    const [transcript] = await page.evaluate(
      (id) => window.api.noteComponents.getByType(id, 'transcript'),
      noteId,
    );
    expect(transcript?.content_text?.length).toBeGreaterThan(50);
  });
  // Would be undefined if the plugin's request were still running.
  expect(await inPlugin(program, '() => globalThis.ended')).toBe('RECORDING_ACTIVE');
  await page.evaluate(() => window.api.transcription.stopRecording());
});
