import { expect, it } from 'vitest';
import { OWN_SPEECH_MODELS, readGermanSentences } from '#tests/lecture.ts';
import { withCapital } from './session.ts';
import { WhisperRecognizer, withoutInventions } from './whisper.ts';

it('stays with a language until two sentences in a row sound like another', async () => {
  const recognizer = await WhisperRecognizer.open(OWN_SPEECH_MODELS.whisperModelPath ?? '');
  const [first, second] = readGermanSentences() as [Float32Array, Float32Array];
  expect(await recognizer.write(first)).toMatch(/heute sprechen wir/i);
  // Most of its words drown in the noise, but they are German ones.
  const german = /\b(wir|und|sind|mit|wie|die)\b/;
  expect(await recognizer.write(second)).toMatch(german);
  expect(await recognizer.write(second)).not.toMatch(german);
});

it('takes out what nobody said', () => {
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
  withoutInventions(
    'a word and another one '.replaceAll('a', 'ab').repeat(3) + 'x'.repeat(2000) + ' y z'.repeat(500),
  );
  expect(performance.now() - started).toBeLessThan(200);
});

it('begins sentences with a capital', () => {
  const cases = [
    ['a leaf takes in water.', 'Good morning.', 'A leaf takes in water.'],
    ['and water', 'carbon dioxide', 'and water'],
    ['mRNA is read', 'Look.', 'mRNA is read'],
    ['été', '', 'Été'],
  ] as const;
  for (const [text, before, wanted] of cases) expect(withCapital(text, before)).toBe(wanted);
});
