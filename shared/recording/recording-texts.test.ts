/*
 * Checks the texts that a user reads about a recording: lengths, pauses, gaps, errors, refusals
 * and microphone warnings. One lookup of the `transcript` texts is shared by the tests. Some
 * expectations spell out the English sentence and so change with its wording; others compare with
 * the lookup of a key and check only which text is chosen.
 */
import { describe, expect, it, test } from 'vitest';
import { textsOf } from '#tests/texts.ts';
import { formatAudioDuration } from './audio-duration.ts';
import { microphoneWarningToast } from './microphone-warning.ts';
import { describeRecordingBlockedByJob, recordingErrorText } from './recording-error.ts';
import { transcriptGapNotice } from './transcript-gap-notice.ts';
import { transcriptRefusalText } from './transcript-refusal.ts';
import { transcriptionPauseText } from './transcription-pause.ts';

const t = textsOf('transcript');

// Rounding comes before the split into minutes and seconds: 59.6 becomes 60, which is 1 minute and
// 0 seconds, so it reads "1m" and not "60s". Negative lengths are raised to 0.
test.each([
  [0.4, '0s'],
  [59.6, '1m'],
  [61, '1m 1s'],
  [3600, '60m'],
  [-3, '0s'],
])('%d seconds of audio read %s', (seconds, text) => {
  expect(formatAudioDuration(seconds, t)).toBe(text);
});

// The cause picks the first sentence. What follows depends on whether the audio is kept: with
// `savesAudio` false there is nothing left to transcribe later, so the text warns instead.
test.each([
  [
    { cloud: true, errorCode: 'CLOUD_TRANSCRIPTION_NETWORK_ERROR', savesAudio: true },
    'Your internet connection dropped. When you stop, the missed part will be transcribed automatically.',
  ],
  [
    { cloud: true, errorCode: 'CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED', savesAudio: true },
    "You've reached your cloud transcription limit. The missed part can be transcribed once your cloud transcription limit resets.",
  ],
  [
    { cloud: true, errorCode: 'CLOUD_TRANSCRIPTION_AUTH_FAILED', savesAudio: false },
    'Sign in again to use cloud transcription. Saving recordings is off, so nothing from here on will be kept.',
  ],
  [
    { cloud: false, errorCode: null, savesAudio: true },
    'On-device transcription ran into a problem. When you stop, you can transcribe the missed part from the note.',
  ],
])('a paused transcription tells why and what is next: %j', (cause, text) => {
  expect(transcriptionPauseText(cause, t)).toBe(text);
});

describe('the notice about gaps', () => {
  // The end is 80.9 seconds and is expected as 1:20, so positions are cut to whole seconds, not
  // rounded.
  const gap = { startMs: 5000, endMs: 80_900 };

  it('tells where they are, and what they wait for or how far they are', () => {
    expect(transcriptGapNotice({ gaps: [], progress: null, wait: null }, t)).toBeUndefined();
    expect(transcriptGapNotice({ gaps: [gap], progress: null, wait: null }, t)).toEqual({
      title: "1 part wasn't transcribed",
      line: '0:05 – 1:20 · The recording is saved. Press to transcribe it.',
    });
    // 3725 seconds read 62:05, because minutes run on past the hour here too.
    const later = { startMs: 3_725_000, endMs: 3_730_000 };
    expect(transcriptGapNotice({ gaps: [gap, later], progress: null, wait: 'auth' }, t)).toEqual({
      title: "2 parts weren't transcribed",
      line: '0:05 – 1:20, 62:05 – 62:10 · Sign in again to transcribe the part that was missed.',
    });
    // A known progress takes the place of the advice: 0.426 is rounded to 43%.
    expect(transcriptGapNotice({ gaps: [gap], progress: 0.426, wait: null }, t)?.line).toBe(
      '0:05 – 1:20 · 43%',
    );
  });

  it('takes the one plural form that Korean has', () => {
    const notice = transcriptGapNotice(
      { gaps: [gap], progress: null, wait: null },
      textsOf('transcript', 'ko'),
    );
    expect(notice?.title).toBe('음성 기록이 없는 부분 1개');
  });
});

// What the raw error matches outranks the phase: a failed microphone start reads the same even on
// `stop`. Only errors that match nothing, such as "Already recording", fall back to the text of
// their phase. Keys with `emptyState:` name texts outside the `transcript` namespace.
test.each([
  ['Permission NOT granted by system', 'start', 'win32', 'microphoneAccessFailedWindows'],
  ['microphone: permission denied', 'start', 'linux', 'microphoneAccessFailed'],
  ['Timed out waiting for microphone audio', 'start', 'linux', 'micErrorNoAudio'],
  ['Failed to start microphone: busy', 'stop', 'linux', 'recordingStartFailed'],
  ['No microphone is connected', 'start', 'linux', 'microphoneMissing'],
  ['The computer has no sound output', 'start', 'linux', 'systemAudioCaptureFailed'],
  ['Already recording', 'start', 'linux', 'recordingStartFailed'],
  ['Microphone stopped delivering audio', 'recording', 'linux', 'recordingInterrupted'],
  ['Native pipeline load is wedged', 'start', 'linux', 'emptyState:pipelineRestartDescription'],
  ['500: CLOUD_TRANSCRIPTION_AUTH_FAILED', 'stop', 'linux', 'emptyState:cloudTranscriptionAuthFailed'],
] as const)('the error "%s" on %s (%s) reads %s', (raw, phase, platform, key) => {
  expect(recordingErrorText(raw, { phase, platform }, t)).toBe(t(key));
});

test('a refused recording names the job that is in the way', () => {
  const errorCode = 'note_work_active';
  // The raw text is the bare code and matches no pattern, so the phase decides: only a start
  // blames the other job.
  const texts = (['start', 'stop'] as const).map((phase) =>
    recordingErrorText(errorCode, { phase, errorCode, platform: 'linux' }, t),
  );
  expect(texts).toEqual([t('recordingBlockedByBackgroundJob'), t('recordingStopFailed')]);
  const ofJobs = ['diarize-note', 'existing-note', 'some-other-job'].map((jobType) =>
    describeRecordingBlockedByJob({ jobType }, t),
  );
  // Four calls give three texts, since an unknown job type and a missing job share the general
  // one.
  expect(new Set([...ofJobs, describeRecordingBlockedByJob(null, t)]).size).toBe(3);
});

test('refusals read by their code, else in the words of the core, else as a plain failure', () => {
  const refusal = { errorCode: 'recording_missing', error: 'no file' };
  expect(transcriptRefusalText('retranscribe', refusal, t)).toBe(
    'This note has no recording to transcribe again',
  );
  expect(transcriptRefusalText('upload', refusal, t)).toBe('no file');
  // An error that merely repeats its code counts as no words at all.
  for (const wordless of [{}, { errorCode: 'transfer_in_progress', error: 'transfer_in_progress' }]) {
    expect(transcriptRefusalText('separate-speakers', wordless, t)).toBe("Couldn't separate the speakers");
  }
});

test('a silent microphone is an error; a lost one is left to its banner', () => {
  expect(microphoneWarningToast('mic-silent', t)).toMatchObject({ isError: true, durationMs: 6000 });
  expect(microphoneWarningToast('mic-reconnected', t)).toEqual({
    message: 'Microphone reconnected. Recording continues.',
    isError: false,
    durationMs: 4000,
  });
  // This code is missing from the list of toasts, so the lookup ends in undefined.
  expect(microphoneWarningToast('mic-disconnected', t)).toBeUndefined();
});
