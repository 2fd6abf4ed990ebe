/*
 * Checks how the prompt history is updated, trimmed and shortened for display, with fixed times
 * passed in so that the results can be compared.
 */
import { expect, test } from 'vitest';
import { promptPreview, removeCustomPromptHistoryItem, upsertCustomPromptHistory } from './custom-prompts.ts';

test('a prompt that is used again moves to the top of the history as the one it was', () => {
  const first = upsertCustomPromptHistory(
    { useCustomMode: true },
    ' Decisions ',
    'Korean',
    '2026-03-01T10:00',
  );
  const second = upsertCustomPromptHistory(first, 'decisions', 'Korean', '2026-03-02T10:00');
  // Trimmed, this is 'Decisions' again, so the first item is found and keeps its id and creation
  // time. The one that differs in case stays an item of its own.
  const third = upsertCustomPromptHistory(second, 'Decisions\n', undefined, '2026-03-03T10:00');
  expect(third).toEqual({
    text: 'Decisions',
    useCustomMode: true,
    history: [{ ...first.history?.[0], lastUsedAt: '2026-03-03T10:00' }, second.history?.[0]],
  });
  expect(third).not.toHaveProperty('outputLanguage');
  expect(upsertCustomPromptHistory(third, '  ', 'English')).toEqual({ ...third, outputLanguage: 'English' });

  const removed = removeCustomPromptHistoryItem(third, first.history?.[0]?.id ?? '');
  expect(removed).toMatchObject({ text: 'Decisions', history: [{ text: 'decisions' }] });
});

test('a long prompt is shown by its beginning, on one line', () => {
  // 'a b' and 177 letters make exactly 180 characters, which are shown whole.
  expect(promptPreview(` a\n\n\tb${'c'.repeat(177)} `)).toBe(`a b${'c'.repeat(177)}`);
  expect(promptPreview('c'.repeat(181))).toBe(`${'c'.repeat(180)}...`);
});
