/*
 * Checks the wording and order of the texts sent to the note-editing model: the document comes
 * first, then whatever was said. The patterns quote the headings literally, so rewording one in
 * the prompt code means changing it here too.
 */
import { expect, test } from 'vitest';
import { buildMeetingNotesPrompt, buildUserMessage } from './prompt.ts';

test.each([
  ['', '', /New segment \(act on this if it adds anything\):\n\(no transcription yet\)$/],
  ['', 'new', /```\n\nNew segment .*:\nnew$/],
  ['old', '', /```\n\nContext \(already in the notes — for reference only\):\nold$/],
  ['old', 'new', /```\n\nContext .*:\nold\n\nNew segment .*:\nnew$/],
])('after the document comes what was said: %j, %j', (context, latest, end) => {
  const message = buildUserMessage(context, latest, { content: ' ', nodeCount: 1 });
  expect(message).toMatch(/^The document below .*\nNode count: 1\n```html\n\(empty document\)\n```\n\n/);
  expect(message).toMatch(end);
});

test('the model is told each tag once, and how lists are written', () => {
  const prompt = buildMeetingNotesPrompt();
  const tags = /^Block elements: (.*)$/m.exec(prompt)?.[1]?.split(', ') ?? [];
  expect(tags).toEqual([...new Set(tags)]);
  // An unmatched tag line leaves an empty list, which passes the uniqueness check above but fails
  // here.
  expect(tags).toEqual(expect.arrayContaining(['p', 'h1', 'li', 'table']));
  expect(prompt).toMatch(
    /\nInline marks: strong, em, .*\nOnly use these tags\..*\n\n## Plugin-specific formats\n\n- Lists: /,
  );
});
