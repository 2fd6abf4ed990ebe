/*
 * Checks the words of the error content and the lines of the copied report against the same two
 * attempts. The content is rendered to a string with the English texts, so no browser is needed.
 */
import { createInstance } from 'i18next';
import { renderToStaticMarkup } from 'react-dom/server';
import { I18nextProvider } from 'react-i18next';
import { expect, test } from 'vitest';
import { Dialog } from '#renderer/kit/dialog.tsx';
import { englishTexts } from '#resources/texts/resources.ts';
import { textsOf } from '#tests/texts.ts';
import { GpuErrorContent } from './gpu-error-content.tsx';
import { gpuErrorReport } from './gpu-report.ts';

/**
 * The second attempt has no error text, which brings out the fallback wording in both tests.
 */
const attempts = [
  { deviceIndex: 1, deviceName: 'Arc', deviceType: 'gpu', success: false, error: 'out of memory' },
  { deviceIndex: 2, deviceName: 'UHD', deviceType: 'igpu', success: false },
];

const i18n = createInstance();
// With initAsync off, the texts are loaded before the first render asks for them.
i18n.init({ lng: 'en', resources: { en: englishTexts }, initAsync: false });

/**
 * Turns every tag into a bar and splits at runs of bars, which leaves the visible texts:
 * "<p>a</p><p>b</p>" becomes '', 'a', 'b', ''.
 */
const wordsOf = (isAllFailed: boolean) =>
  renderToStaticMarkup(
    <I18nextProvider i18n={i18n}>
      <Dialog open>
        <GpuErrorContent
          isAllFailed={isAllFailed}
          attempts={isAllFailed ? attempts : attempts.slice(0, 1)}
          onTryAnother={() => {}}
          onUseAuto={() => {}}
          onFeedback={() => {}}
        />
      </Dialog>
    </I18nextProvider>,
  )
    .replaceAll(/<[^>]+>/g, '|')
    .split(/\|+/);

test('the user learns which graphics cards failed, and gets the ways out that are left', () => {
  const all = wordsOf(true);
  // React escapes the apostrophe in its markup, hence the entity.
  expect(all).toContain('Couldn&#x27;t initialize any GPU');
  expect(all.slice(all.indexOf('Arc (#1, gpu)')).slice(0, 4)).toEqual([
    'Arc (#1, gpu)',
    'out of memory',
    'UHD (#2, igpu)',
    'Trying UHD...',
  ]);
  // The buttons come last in the markup, so the last three non-empty texts are theirs.
  expect(all.filter(Boolean).slice(-3)).toEqual(['Copy Error Report', 'Submit Feedback', 'Use Auto Mode']);
  expect(wordsOf(false).filter(Boolean).slice(-3)).toEqual([
    'Copy Error Report',
    'Try Another GPU',
    'Use Auto Mode',
  ]);
});

test('the report tells the makers what was tried', () => {
  expect(gpuErrorReport(attempts, 'Test', textsOf('transcript')).split('\n')).toEqual([
    'GPU Error Report',
    'User-Agent: Test',
    '',
    'Attempts:',
    '1. index=1, name=Arc, type=gpu, success=false, error=out of memory',
    '2. index=2, name=UHD, type=igpu, success=false, error=Unknown error',
    '',
    'Please submit this report as an issue with reproduction steps.',
  ]);
});
