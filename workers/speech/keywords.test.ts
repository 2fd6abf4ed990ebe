/*
 * Runs sentences through one KeywordCorrector, built from a keyword list and the words that the
 * recogniser's own token file makes common. Misheard keywords must change; the other sentences
 * must come back untouched.
 */
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { commonWords, KeywordCorrector } from './keywords.ts';

/**
 * The first column is base64. The space before a decoded token has to stay, since commonWords
 * takes only such tokens.
 */
const words = readFileSync(new URL('../../resources/models/whisper-tokens.txt', import.meta.url), 'utf8')
  .trim()
  .split('\n')
  .map((line) => Buffer.from(line.split(' ', 1)[0] as string, 'base64').toString());

it('puts keywords right that were misheard, and leaves other words alone', () => {
  // "light" has five letters but sounds like "lit", three signs where four are needed, so it drops
  // out.
  const corrector = new KeywordCorrector(
    'thylakoid, chloroplasts, stomata\nphotosynthetic; Calvin cycle, 광합성, light, Ångström',
    commonWords(words),
  );
  // "stomato" differs from "stomata" by one vowel: 0.4 over 7 signs is about 0.06, within 0.22.
  const cases = {
    // Misheard.
    'and it takes place in the phylocoid membranes.': 'and it takes place in the thylakoid membranes.',
    'through tiny pores called stomato.': 'through tiny pores called stomata.',
    'The thyla coids are in the Chlora plasts.': 'The thylakoids are in the chloroplasts.',
    'The second stage is called the Kelvin Cikel.': 'The second stage is called the Calvin cycle.',
    '식물은 광합섬을 한다': '식물은 광합성을 한다',
    // Right already, another form of the word, or another word.
    'Thylakoids and a chloroplast': 'Thylakoids and a chloroplast',
    'photosynthesis feeds the tomato': 'photosynthesis feeds the tomato',
    'The night is right, a kite is tight.': 'The night is right, a kite is tight.',
    'A calm and sickly style of quid pro quo.': 'A calm and sickly style of quid pro quo.',
  };
  for (const [heard, wanted] of Object.entries(cases)) expect(corrector.correct(heard)).toBe(wanted);
});
