import type { StudyQuestion } from './study-records.ts';

/** Marks that are written in place of a range, a decimal point, a minus and a slash while the others are taken away. */
const RANGE = '↔';
const POINT = '∙';
const MINUS = '⊖';
const SLASH = '÷';

/**
 * The text without what people write differently: case, blanks, punctuation. What makes another number of a number
 * stays: "1/2" isn't "12", "-5" isn't "5".
 */
function normalizeShortAnswer(text: string): string {
  return (
    text
      .toLowerCase()
      .replace(/(?<=[0-9])\s*[~〜–—−-]\s*(?=[0-9])/g, RANGE)
      .replace(/(?<=[0-9])\.(?=[0-9])/g, POINT)
      .replace(/(?<=[0-9])\s*[/⁄]\s*(?=[0-9])/g, SLASH)
      // The minus of a keyboard or the real one, where a number begins: not that of "COVID-19".
      .replace(/(?<![\p{L}\p{N}])[-−](?=[0-9])/gu, MINUS)
      .replace(/[\s\p{P}]/gu, '')
  );
}

export function isShortAnswerCorrect(
  given: string,
  { answer_text, accepted_answers = [] }: Pick<StudyQuestion, 'answer_text' | 'accepted_answers'>,
): boolean {
  const answer = normalizeShortAnswer(given);
  return (
    answer !== '' &&
    [answer_text ?? '', ...accepted_answers].some((one) => normalizeShortAnswer(one) === answer)
  );
}
