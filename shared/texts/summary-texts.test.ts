import { expect, test } from 'vitest';
import { textsOf } from '#tests/texts.ts';
import { languageLabel, recognitionLanguageName } from './language-name.ts';
import { featuredModelsText, selectedModelName } from './model-texts.ts';
import {
  summaryContexts,
  summarySourcesText,
  summaryStartErrorText,
  summaryStreamErrorText,
} from './summary-texts.ts';

const t = textsOf('transcript');
/**
 * Every code but `ja` gives English, a missing one included, so "Japanese" in a result proves that
 * the code was read out of the message.
 */
const languageName = (code: string | undefined) => (code === 'ja' ? 'Japanese' : 'English');

test('the sources of a summary are named; beside slides the note is called a memo', () => {
  // One of three available sources is chosen, so the count is shown. The slide only has to be
  // available, not selected, for the note to be called a memo.
  expect(summarySourcesText(['meeting_notes'], ['transcript', 'slide', 'meeting_notes'], t)).toEqual({
    label: 'Selected',
    selectedCount: 1,
    tooltip: 'Memo',
  });
  // The selection is given in reverse, yet the tooltip follows the order of the available sources.
  // With two of two chosen there is no count.
  expect(summarySourcesText(['meeting_notes', 'transcript'], ['transcript', 'meeting_notes'], t)).toEqual({
    label: 'All content',
    selectedCount: undefined,
    tooltip: 'Transcript, Note',
  });
  expect(summarySourcesText([], ['transcript'], t).tooltip).toBe('Nothing selected');
});

// Codes are found with other words around them, a message without a known code is shown as it is,
// and an empty one gets the general text. `undefined` means no toast.
test.each([
  ['Error invoking summarize: SUMMARY_ALREADY_RUNNING', 'This note is already being summarized.'],
  [
    'SLIDE_TEXT_LANGUAGE_UNAVAILABLE:ja',
    'The slides could not be read because this computer has no text recognition for Japanese.',
  ],
  ['SLIDE_TEXT_NOT_FOUND', 'No text was found in the slides.'],
  ['No content available to summarize', 'This note has nothing to summarize yet.'],
  ['429 RATE_LIMIT_EXCEEDED', undefined],
  ['The model is busy', 'The model is busy'],
  ['', 'Failed to generate summary.'],
])('a summary that could not start with "%s" tells %s', (message, text) => {
  expect(summaryStartErrorText(message, languageName, t)).toBe(text);
});

test('a summary that broke off keeps codes to itself', () => {
  expect(summaryStreamErrorText('SUMMARY_SOURCE_GONE', t)).toBe('Failed to generate summary.');
  // This code starts with `SUMMARY_` too, so it keeps its own text only while it is compared
  // before the general prefix check.
  expect(summaryStreamErrorText('SUMMARY_CONTENT_CONFLICT', t)).toBe(t('summaryContentConflict'));
  expect(summaryStreamErrorText('RATE_LIMIT_EXCEEDED', t)).toBeUndefined();
});

test('the model selector names the options, and lines break only between model names', () => {
  expect(selectedModelName('X', { maxMode: true, detailedSummary: true }, t)).toBe('X MAX · Detailed');
  // The space inside "Big One" becomes a no-break space, while the one after the comma stays
  // ordinary and is where the line may break.
  expect(featuredModelsText(['Big One', 'Two'], t)).toBe('Currently using: \nBig\u00a0One, Two');
  expect(featuredModelsText([], t)).toBeUndefined();
});

test('reports name the sources and the language', () => {
  // `memo` is false and drops out, `slide` is reported as `slides`, and the names are joined by a
  // bare comma.
  expect(summaryContexts({ contexts: { transcript: true, memo: false, slide: true } })).toBe(
    'transcript,slides',
  );
  expect(summaryContexts({ contexts: {} })).toBe('');
  // Without a language the display language names itself, hence "Deutsch". A malformed code makes
  // `Intl.DisplayNames` throw, and the code comes back unchanged. Spanish writes its name small,
  // so only the label gets a capital.
  expect([
    recognitionLanguageName('ko', 'en'),
    recognitionLanguageName(null, 'de'),
    recognitionLanguageName('no such code', 'en'),
    recognitionLanguageName('es', 'es'),
    languageLabel('es', 'es'),
  ]).toEqual(['Korean', 'Deutsch', 'no such code', 'español', 'Español']);
});
