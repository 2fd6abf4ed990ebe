/*
 * Checks that templates keep one structure across languages, differ in wording, fall back to
 * Korean and are not shared between callers.
 */
import { expect, test } from 'vitest';
import { SUPPORTED_UI_LANGUAGES } from '#shared/ui-language.ts';
import { getTemplateContent, TEMPLATE_TYPES } from './note-templates.ts';

test('a template is there in the words of every language, each time as a copy of its own', () => {
  for (const type of TEMPLATE_TYPES) {
    const templates = SUPPORTED_UI_LANGUAGES.map((language) => getTemplateContent(type, language));
    const shapes = templates.map((blocks) =>
      blocks.map(({ type: block, listStyleType }) => [block, listStyleType]),
    );
    for (const shape of shapes) expect(shape).toEqual(shapes[0]);
    // Equal texts would collapse in the set, so a language left untranslated fails here.
    expect(new Set(templates.map((blocks) => JSON.stringify(blocks))).size).toBe(templates.length);
  }
  const [one, other] = [getTemplateContent('lecture', 'xx'), getTemplateContent('lecture', 'ko')];
  expect(one).toEqual(other);
  // Emptying one result must leave the other filled.
  one.length = 0;
  expect(other.length).toBeGreaterThan(0);
  // Blocks without listStart add nothing, so only the numbered items remain.
  expect(getTemplateContent('meeting').flatMap(({ listStart = [] }) => listStart)).toEqual([1, 2, 3]);
});
