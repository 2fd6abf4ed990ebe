/*
 * Checks the interface texts of all supported languages against the English ones and then tries
 * some of them in a real i18next engine. Everything is loaded once at the top; textsOf and flatten
 * turn a namespace into a list of key and text pairs, and the checks work on those lists. English
 * is the measure for keys, placeholders and closing dots, while SLIPS holds what is wrong in one
 * particular language. Failing checks compare a list of offenders with an empty list, so the
 * report shows the texts themselves.
 */
import { createInstance } from 'i18next';
import { describe, expect, test } from 'vitest';
import { DEFAULT_LANGUAGE, SUPPORTED_UI_LANGUAGES, type SupportedUiLanguage } from '#shared/ui-language.ts';
import { I18N_NAMESPACES, type LanguageTexts, loadTexts } from './resources.ts';
import type { TextTable } from './text-table.ts';

/**
 * Awaited at the top level because the describe and test tables below are built from the loaded
 * texts while the tests are still being collected. Loading in a beforeAll hook would come too late
 * for that.
 */
const resources = Object.fromEntries(
  await Promise.all(
    SUPPORTED_UI_LANGUAGES.map(async (language) => [language, await loadTexts(language)] as const),
  ),
) as Record<SupportedUiLanguage, LanguageTexts>;

/** Texts whose screen interprets marks: all others are plain text on one line. */
const MARKS: Record<string, RegExp> = {
  'common.automationPlanExamples': /\n/g,
  'common.micModeBannerDescription': /\*\*/g,
  'onboarding.permissionStep.sentence': /<(mic|sys|br)\/>/g,
  'onboarding.permissionStep.sentenceMicOnly': /<(mic|br)\/>/g,
};

/**
 * Walks nested sections depth first and joins the keys with dots, keeping their order. For the
 * path "common", { a: { b: 'x' } } gives one pair, "common.a.b" and "x"; an empty section gives
 * none.
 */
function flatten(table: TextTable, path: string): [key: string, text: string][] {
  return Object.entries(table).flatMap(([key, value]) =>
    typeof value === 'string'
      ? [[`${path}.${key}`, value] as [string, string]]
      : flatten(value, `${path}.${key}`),
  );
}

/**
 * Starts the path with the namespace, so the keys match those of MARKS. A namespace the language
 * lacks counts as an empty table and yields an empty list instead of an error.
 */
function textsOf(language: SupportedUiLanguage, namespace: (typeof I18N_NAMESPACES)[number]) {
  const table: TextTable = resources[language][namespace] ?? {};
  return flatten(table, namespace);
}

/** {{name}} for values, {name} for the chips of an automation step's sentence, <name/> for embedded elements. */
const placeholders = (text: string) => (text.match(/\{+[^{}]*\}+|<\w+\/>/g) ?? []).sort().join(' ');

/**
 * Collects all faults of one text instead of stopping at the first: two spaces alone are reported
 * as both "empty" and "stray space".
 */
function faultsOf(key: string, text: string): string[] {
  // Takes out the marks this key may use, so that only others are reported below. The fallback
  // /$^/ matches nothing but an empty text, which leaves the texts of all other keys unchanged.
  const plain = text.replaceAll(MARKS[key] ?? /$^/g, '');
  const faults: string[] = [];
  if (!text.trim()) faults.push('empty');
  if (text !== text.trim() || / {2}/.test(text)) faults.push('stray space');
  // These characters look like a normal space or like nothing, so they would go unnoticed in the
  // source; the escapes make them visible here.
  if (/[\u00a0\u2007\u202f\u200b]/.test(text)) faults.push('no-break or invisible space');
  if (/[\n\t<]|\*\*|&\w+;|\$t\(/.test(plain)) faults.push('markup or line break');
  // Accepts only word characters directly between the braces: {{name}} passes, {{ name }} and
  // {{name} are reported.
  if (/\{\{(?!\w+\}\})/.test(text)) faults.push('misspelt placeholder');
  return faults.map((fault) => `${key}: ${fault}`);
}

/**
 * Removed before the search for slips, since quotes and punctuation in there aren't prose. The '/'
 * of a shortcut would otherwise break the German ban on straight quotes. Of {{name}} only the
 * inner {name} goes, leaving {}.
 */
const SHORTCUT_OR_CODE = /'\/'|\{[^{}]*\}/g;

/** What a language never has: slips that nobody sees among thousands of texts. */
const SLIPS: { readonly [Language in SupportedUiLanguage]?: readonly RegExp[] } = {
  de: [/["”'«»]|“\p{L}|\s[:;?!%]/u],
  es: [/["“”„]/, /^[^¿]*\?|^[^¡]*!/, /\s[:;?!%]/],
  fr: [/["“”„]/, /[^\s]\s?(?<! )[:;?!%](?=\s|$)/, /«(?! )|(?<! )»/],
  it: [/["“”„]/, /\s[:;?!%]|« | »/],
  ja: [/[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}][,.?!;](?!\.\.|\w)/u, /：|・|……|あなた/],
  'zh-Hans': [/\p{Script=Han}(?:[,?!;:]|\.(?!\.\.|\w))/u, /……|["„]/],
  'zh-Hant': [/\p{Script=Han}(?:[,?!;:]|\.(?!\.\.|\w))/u, /……|["„“”]/],
};

/** Whether something still goes on, or more may follow: a text ends in the same dots as its English one. */
const dots = (text: string) => /(…|\.\.\.)$/.exec(text)?.[0] ?? '';

describe.each(I18N_NAMESPACES)('texts of %s', (namespace) => {
  const english = new Map(textsOf('en', namespace));

  test('each plural family has its members', () => {
    // Looks from either member, so a lone _one is found as well as a lone _other. Keys without
    // such an ending have no stem and pass. With x_one, x_other and a bare x, the texts of x and
    // x_other have to be equal.
    const incomplete = [...english].filter(([key, text]) => {
      const stem = key.match(/^(.*)_(one|other)$/)?.[1];
      if (!stem) return false;
      // the bare key serves a language without a form for the number, so it reads like "other"
      const bare = english.get(stem);
      return (
        !english.has(`${stem}_one`) ||
        !english.has(`${stem}_other`) ||
        (key.endsWith('other') && (bare ?? text) !== text)
      );
    });
    expect(incomplete).toEqual([]);
  });

  // Leaves out languages without this namespace, so they don't fail for missing keys. English
  // stays in: compared with itself it passes, but its texts still go through faultsOf.
  const written = SUPPORTED_UI_LANGUAGES.filter((language) => resources[language][namespace]);
  test.each(written)('%s says the same things in clean text', (language) => {
    const texts = textsOf(language, namespace);

    // Compares arrays, so the order of the keys counts too, which the Translation type can't
    // enforce.
    expect(texts.map(([key]) => key)).toEqual([...english.keys()]);
    expect(texts.flatMap(([key, text]) => faultsOf(key, text))).toEqual([]);
    // Placeholders are sorted before comparing, so a translation may move them within the sentence
    // but not drop, rename or repeat one.
    expect(
      texts.filter(([key, text]) => placeholders(text) !== placeholders(english.get(key) ?? '')),
    ).toEqual([]);
    const slips = SLIPS[language] ?? [];
    const plain = (text: string) => text.replaceAll(SHORTCUT_OR_CODE, '');
    // The SLIPS patterns have no g flag, and that matters: a global pattern remembers its position
    // between calls of test and could skip a slip in the next text.
    expect(texts.filter(([, text]) => slips.some((slip) => slip.test(plain(text))))).toEqual([]);
    expect(texts.filter(([key, text]) => dots(text) !== dots(english.get(key) ?? ''))).toEqual([]);
  });
});

// Covers plural forms, the namespace written before a colon, the default namespace without one,
// inserted values, and an unknown key, which comes back as itself. In English, count 1 picks
// "Member 1" and count 3 "Members 3".
test.each([
  ['en', 'workspaceUx.members', { count: 1 }, 'Member 1'],
  ['en', 'workspaceUx.members', { count: 3 }, 'Members 3'],
  ['ko', 'sidebar:teamspaceMembersDescription', { count: 1 }, '멤버 1명'],
  ['ko', 'supportLogs.sent', {}, '보냄'],
  ['de', 'workspaceUx.createTitle', {}, 'Team-Arbeitsbereich erstellen'],
  ['en', 'emptyState:removeAudioFile', { name: '<a & b>' }, 'Remove <a & b>'],
  ['en', 'workspaceUx.noSuchKey', {}, 'workspaceUx.noSuchKey'],
])('a window in %s finds %s', async (lng, key, values, text) => {
  // Gives each case an engine of its own, so that the language of one case can't leak into the
  // next through the shared i18next instance.
  const engine = createInstance();
  // With escapeValue left on, i18next would turn the inserted "<a & b>" into HTML entities, and
  // the removeAudioFile case would fail.
  await engine.init({
    lng,
    resources,
    ns: I18N_NAMESPACES,
    defaultNS: 'common',
    fallbackLng: DEFAULT_LANGUAGE,
    interpolation: { escapeValue: false },
  });
  expect(engine.t(key, values)).toBe(text);
});
