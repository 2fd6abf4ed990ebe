/*
 * Runs the recognizer on recorded speech to see how it settles on a language, then with staged
 * answers to see when it asks the model again, and checks the tidying of texts by itself. A
 * recognizer remembers the languages it has heard, so the order of the calls within a test decides
 * what comes out.
 */
import sherpa from 'sherpa-onnx-node';
import { expect, it, vi } from 'vitest';
import { OWN_SPEECH_MODELS, readGermanSentences, readLecture } from '#tests/lecture.ts';
import { withCapital } from './session.ts';
import { WhisperRecognizer, withoutInventions } from './whisper.ts';

it('stays with a language until two sentences in a row sound like another', async () => {
  const recognizer = await WhisperRecognizer.open(OWN_SPEECH_MODELS.whisperModelPath ?? '');
  const [first, second] = readGermanSentences() as [Float32Array, Float32Array];
  expect(await recognizer.write(first)).toMatch(/heute sprechen wir/i);
  // Most of its words drown in the noise, but they are German ones.
  const german = /\b(wir|und|sind|mit|wie|die)\b/;
  expect(await recognizer.write(second)).toMatch(german);
  // Heard once, another language is not believed and the sound is decoded again in German; heard
  // twice in a row, it is accepted.
  expect(await recognizer.write(second)).not.toMatch(german);
});

it('comes back at once to a language that was spoken before, but not in another recording', async () => {
  const recognizer = await WhisperRecognizer.open(OWN_SPEECH_MODELS.whisperModelPath ?? '');
  const english = readLecture().samples.slice(0.6 * 16_000, 6.5 * 16_000);
  const [german] = readGermanSentences() as [Float32Array];
  const write = async (sounds: Float32Array[]) => {
    let text = '';
    for (const sound of sounds) text = await recognizer.write(sound);
    return text;
  };
  expect(await write([english, english, german, german])).toMatch(/heute sprechen wir/i);
  expect(await write([english])).toMatch(/photosynthesis/i);
  await write([german]);
  recognizer.forgetAccepted();
  // Forgetting clears the accepted languages but not the one spoken last, so a single English
  // stretch is decoded as German.
  expect(await write([english])).not.toMatch(/photosynthesis/i);
});

it('asks once more where the model stopped after a word or two', async () => {
  const recognizer = await WhisperRecognizer.open(OWN_SPEECH_MODELS.whisperModelPath ?? '');
  const decode = vi.spyOn(sherpa.OfflineRecognizer.prototype, 'decodeAsync');
  // For 3 s of sound, fewer than 21 letters make the recognizer ask again, or fewer than 6 in
  // Korean and Cantonese; the longer answer wins. The fourth case has 22 characters, but only 12
  // are letters.
  const cases = [
    { lang: 'en', answers: ['I will', 'I will call him tonight.'], said: 'I will call him tonight.' },
    { lang: 'en', answers: ['I will call', '(soft music playing) I'], said: 'I will call' },
    { lang: 'en', answers: ['I will call my brother tonight.'], said: 'I will call my brother tonight.' },
    // Blanks and signs are no letters.
    { lang: 'en', answers: ['I… will – "call"… him.', 'I will'], said: 'I… will – "call"… him.' },
    { lang: 'en', answers: ['[MUSIC]'], said: '' },
    { lang: 'ko', answers: ['오늘 전화할게요'], said: '오늘 전화할게요' },
    { lang: 'yue', answers: ['我今晚會打電話畀佢'], said: '我今晚會打電話畀佢' },
  ];
  for (const { lang, answers, said } of cases) {
    decode.mockClear();
    // Otherwise the language of the case before would still count as spoken, and a new one would
    // cost another decoding.
    recognizer.setLanguage('');
    for (const text of answers) decode.mockResolvedValueOnce({ text, lang });
    expect(await recognizer.write(new Float32Array(3 * 16_000))).toBe(said);
    expect(decode).toHaveBeenCalledTimes(answers.length);
  }
  decode.mockRestore();
});

it('takes out what nobody said', () => {
  // Words must come four times in a row to be cut, so three times "very" stays; without blanks
  // between them it takes six. Zeros within a number are no such run, and "(a)" lacks the three
  // letters that a remark in brackets needs.
  const cases = {
    '[MUSIC]': '',
    'It has 1000000 cells': 'It has 1000000 cells',
    '(water running) Good morning.': 'Good morning.',
    'f(x) is (a) very, very, very small': 'f(x) is (a) very, very, very small',
    'count the bubbles, bubbles, bubbles, bubbles, bubbles.': 'count the bubbles.',
    'Thank you so much. Thank you so much. Thank you so much. Thank you so much.': 'Thank you so much.',
    감사합니다감사합니다감사합니다감사합니다감사합니다감사합니다: '감사합니다',
  };
  for (const [heard, said] of Object.entries(cases)) expect(withoutInventions(heard)).toBe(said);
  const started = performance.now();
  // Long runs and near repeats give the patterns much to try in vain.
  withoutInventions(
    'a word and another one '.replaceAll('a', 'ab').repeat(3) + 'x'.repeat(2000) + ' y z'.repeat(500),
  );
  expect(performance.now() - started).toBeLessThan(200);
});

it('begins sentences with a capital', () => {
  // Each case holds the text, what came before it and the result.
  const cases = [
    ['a leaf takes in water.', 'Good morning.', 'A leaf takes in water.'],
    ['and water', 'carbon dioxide', 'and water'],
    ['mRNA is read', 'Look.', 'mRNA is read'],
    ['été', '', 'Été'],
  ] as const;
  for (const [text, before, wanted] of cases) expect(withCapital(text, before)).toBe(wanted);
});
