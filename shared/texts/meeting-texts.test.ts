/*
 * Runs the meeting and plugin text functions against real lookups from `textsOf`, so a case fails
 * when the chosen key or its wording changes. The tests share one `layout` lookup; the Korean case
 * makes its own.
 */
import { expect, test } from 'vitest';
import { textsOf } from '#tests/texts.ts';
import { meetingAlertTexts, waitingMeetingTexts } from './meeting-texts.ts';
import { mcpEntryDescription, submissionError } from './plugin-texts.ts';

const t = textsOf('layout');

test('the banner counts down to one, never to zero', () => {
  const meeting = { startTime: '10:00', hasBegun: true, startsByItself: true };
  // 9400 ms is 9.4 s and rounds up to 10, 400 ms rounds up to 1, and 0 would stay 0 without the
  // lower bound of 1.
  const bodies = [9400, 400, 0].map((countdownMs) => waitingMeetingTexts({ countdownMs }, t).body);
  expect(bodies).toEqual(['Recording starts in 10s.', 'Recording starts in 1s.', 'Recording starts in 1s.']);
  // Both flags are true here, so this also holds that `hasBegun` is looked at before
  // `startsByItself`.
  expect(waitingMeetingTexts(meeting, t).title).toBe('The meeting has started');
  expect(waitingMeetingTexts({ ...meeting, hasBegun: false }, t).body).toBe(
    'Recording starts by itself at 10:00.',
  );
});

test('an alert names what it knows of the meeting', () => {
  expect(meetingAlertTexts({ eventTitle: 'Standup', appName: 'Zoom', context: 'notion' }, t)).toEqual({
    title: 'Standup',
    subtitle: 'Zoom',
  });
  expect(meetingAlertTexts({ context: 'notion' }, t).title).toBe('Taking notes in Notion?');
});

test('what Orvo offers by itself is told in the user’s language, the rest as its maker tells it', () => {
  const korean = textsOf('layout', 'ko');
  expect(mcpEntryDescription(korean, 'deepwiki', 'Ask')).toBe('공개 코드 저장소에 대해 질문합니다');
  // The lookup answers "" as it would for an id without a text, which lets the maker's own
  // description through.
  expect(mcpEntryDescription(() => '', 'other', 'Does more')).toBe('Does more');
});

test('a plugin that was not submitted says why', () => {
  expect(submissionError('Error: Session expired', t).signInNeeded).toBe(true);
  expect(submissionError('Error: The zip has no manifest', t).text).toBe('The zip has no manifest');
  // Nothing is left once the "Error:" prefix is cut off, so the general text steps in.
  expect(submissionError('Error:', t).text).toBe("Couldn't submit the plugin. Try again.");
});
