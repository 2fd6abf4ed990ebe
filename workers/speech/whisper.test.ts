import { expect, it } from 'vitest';
import { withoutInventions } from './whisper.ts';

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
