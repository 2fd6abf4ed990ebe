import { expect, test } from 'vitest';
import { getTemplateContent } from './note-templates.ts';

test('a template is there in every language, each time as a copy of its own', () => {
  const [one, other] = [getTemplateContent('lecture', 'de'), getTemplateContent('lecture', 'ko')];
  expect(one).toEqual(other);
  one.length = 0;
  expect(other.length).toBeGreaterThan(0);
  expect(getTemplateContent('lecture', 'en')).not.toEqual(other);
  expect(getTemplateContent('meeting').flatMap(({ listStart = [] }) => listStart)).toEqual([1, 2, 3]);
});
