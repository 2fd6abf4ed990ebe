/*
 * Checks that loadSource gets past a PDF the device can't read: it takes the bytes from the
 * service, and failing that the excerpt as text.
 */
import { expect, test, vi } from 'vitest';
import type { StudyEvidence, StudyQuizSources } from '#shared/study/study-records.ts';
import type { StudyApi } from '../generation/generation-store.ts';
import { loadSource } from './load-source.ts';

test('a page whose file is damaged on this device comes from the service, or at least as text', async () => {
  // loadSource logs each way that fails, which is expected here and would only clutter the output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Without a document_id the device is asked first, so its failure has to lead on to the service.
  const evidence = { kind: 'pdf', note_id: 'note', page: 1, excerpt: 'Roots drink.' } as StudyEvidence;
  // With no stored sources there is no page text, which leaves the excerpt as the only words.
  const sources: StudyQuizSources = { sources: [], media: [] };
  const load = (getMedia: StudyApi['getMedia']) => {
    const getLocalPdfPage = () => Promise.reject(new Error('No PDF header found'));
    const api = { getLocalPdfPage, getMedia } as unknown as StudyApi;
    return loadSource({ api, quizId: 'quiz' }, evidence, async () => ({ ok: true, value: sources }));
  };
  const bytes = new Uint8Array([1]);
  expect(await load(async () => ({ ok: true, value: bytes }))).toMatchObject({ kind: 'pdf', bytes });
  expect(await load(() => Promise.reject(new Error('The account was left')))).toEqual({
    kind: 'text',
    paragraphs: ['Roots drink.'],
  });
});
