/*
 * Builds the starting blocks of a note from translated headings and field labels plus a fixed
 * layout for each template type. The layout holds no words, so each language gets the same
 * structure as long as its texts have as many headings and fields.
 */
import { noteTemplateTexts } from '#resources/texts/note-templates.ts';
import type { RichTextElement, RichTextValue } from '#shared/rich-text/value.ts';
import { isSupportedUiLanguage } from '#shared/ui-language.ts';

export const TEMPLATE_TYPES = ['meeting', 'interview', 'sales', 'lecture', 'seminar'] as const;
export type TemplateType = (typeof TEMPLATE_TYPES)[number];

/**
 * The given properties are spread last, so they win: metadata replaces the empty children with its
 * label this way.
 */
const listItem = (properties: Partial<RichTextElement>): RichTextElement => ({
  type: 'p',
  indent: 1,
  children: [{ text: '' }],
  ...properties,
});
const heading = (text: string): RichTextElement => ({ type: 'h2', children: [{ text }] });
const blank = (): RichTextElement => ({ type: 'p', children: [{ text: '' }] });
const bullet = () => listItem({ listStyleType: 'disc' });
const numbered = (n: number) => listItem({ listStyleType: 'decimal', listStart: n });
const todo = () => listItem({ listStyleType: 'todo', checked: false });
/** Something to fill in, such as a date. */
const metadata = (label: string) =>
  listItem({ listStyleType: 'disc', children: [{ text: label, bold: true }, { text: ': ' }] });
/**
 * Counts from 1, so repeat(3, numbered) gives listStart 1, 2 and 3. Builders that take no number
 * ignore it.
 */
const repeat = (count: number, build: (n: number) => RichTextElement) =>
  Array.from({ length: count }, (_, index) => build(index + 1));

/** What stands under the headings after the first. */
const BODIES: Readonly<Record<TemplateType, readonly RichTextValue[]>> = {
  meeting: [repeat(3, numbered), repeat(3, bullet), repeat(2, bullet), repeat(3, todo)],
  interview: [repeat(5, numbered), repeat(2, bullet), repeat(2, bullet), [blank()]],
  sales: [repeat(2, bullet), repeat(3, bullet), repeat(2, bullet), repeat(2, bullet), repeat(3, todo)],
  lecture: [repeat(3, numbered), repeat(3, bullet), repeat(2, bullet), repeat(2, todo)],
  seminar: [repeat(3, numbered), repeat(3, bullet), repeat(2, bullet), repeat(2, bullet)],
};

/** A copy, to be written in. */
export function getTemplateContent(type: TemplateType, language = 'ko'): RichTextValue {
  const texts = isSupportedUiLanguage(language) ? noteTemplateTexts[language] : noteTemplateTexts.ko;
  const { headings, fields } = texts[type];
  // The fields come first, so body 0 belongs to the first heading and the fixed bodies to those
  // after it. The clone is needed because BODIES is shared by all calls and the result gets
  // edited.
  const bodies = [fields.map(metadata), ...structuredClone(BODIES[type])];
  return headings.flatMap((text, index) => [
    ...(index > 0 ? [blank()] : []),
    heading(text),
    ...(bodies[index] ?? []),
  ]);
}
