import { runInNewContext } from 'node:vm';
import { PATTERN_TIME_LIMIT_MS } from '../constants.ts';

/**
 * The places of the entries one of whose texts the pattern fits. A model's pattern may take minutes over a few words, and
 * nothing else would run meanwhile, so it fails then, as it does when it is none.
 */
export function findPattern(pattern: string, entries: readonly (readonly string[])[]): number[] {
  const found: string = runInNewContext(
    `const expression = new RegExp(pattern, 'i');
    JSON.stringify(JSON.parse(entries).flatMap((texts, place) =>
      texts.some((text) => expression.test(text)) ? [place] : []));`,
    { pattern, entries: JSON.stringify(entries) },
    { timeout: PATTERN_TIME_LIMIT_MS },
  );
  return JSON.parse(found);
}
