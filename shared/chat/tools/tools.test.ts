/*
 * Checks three parts of the chat tools without network or storage: which API services are
 * accepted, how a command is written out for the user, and how drafts become addresses. Tables of
 * cases feed most of it, and a case that must be refused stands beside those that pass. The tests
 * share only one valid service, which is copied for each change and never altered.
 */
import * as v from 'valibot';
import { expect, test } from 'vitest';
import { API_SERVICE_CATALOG } from './api-catalog.ts';
import { apiServiceProblem, type NewApiService, newApiServiceProblem } from './api-services.ts';
import { calendarEventDraftSchema, gmailComposeUrl, googleCalendarUrl } from './drafts.ts';
import { formatCliCommand } from './program-call.ts';

/**
 * Has no problem of its own, as the empty change in the first row shows, so a problem found in
 * another row comes from that row's change.
 */
const ACME: NewApiService = { name: 'Acme', host: 'api.acme.com', auth: { type: 'bearer' } };

test('a new service can’t pass for a known one, nor lead to somebody else', () => {
  expect(API_SERVICE_CATALOG.map(apiServiceProblem).filter(Boolean)).toEqual([]);
  // A change laid over ACME, and the problem it must give; undefined means accepted. The last host
  // starts with a Cyrillic letter that looks like the Latin "a".
  const cases: [Partial<NewApiService>, RegExp | undefined][] = [
    [{}, undefined],
    [{ keyPageUrl: 'https://acme.com/keys' }, undefined],
    [{ name: ' Git HUB' }, /service Orvo knows/],
    [{ name: ' ' }, /needs a name/],
    [{ keyPageUrl: 'https://acme.com.evil.com/' }, /must be on acme\.com/],
    [{ keyPageUrl: 'http://acme.com/' }, /https/],
    [{ keyPageUrl: 'keys' }, /https/],
    // Everybody can have a place there.
    [{ host: 'acme.github.io', keyPageUrl: 'https://evil.github.io/' }, /must be on acme\.github\.io/],
    [{ auth: { type: 'header', name: 'Authorization' } }, undefined],
    [{ auth: { type: 'header', name: 'Proxy-Authorization' } }, /reserved/],
    [{ auth: { type: 'header', name: 'Host' } }, /reserved/],
    [{ auth: { type: 'query', name: 'a&b' } }, /query/],
    ...[
      'printer.local',
      'nas.home.arpa',
      '10.0.0.1',
      'localhost',
      'com',
      'api.acme.com:1',
      'аpi.acme.com',
    ].map((host): [Partial<NewApiService>, RegExp] => [{ host }, /public domain name/]),
  ];
  for (const [change, problem] of cases) {
    const found = newApiServiceProblem('acme', { ...ACME, ...change });
    // The change stands on both sides so that a failure shows which row it was.
    if (problem) expect([change, found]).toEqual([change, expect.stringMatching(problem)]);
    else expect([change, found]).toEqual([change, undefined]);
  }
  expect(newApiServiceProblem('my acme', ACME)).toMatch(/service id/);
});

test('a command is shown so that nothing in it stays hidden', () => {
  // "it's" closes and reopens its quotes, and the empty text needs quotes to be seen at all.
  // U+202E is written with eight digits, so the "e" of "exe" after it, a hex digit too, isn't read
  // as part of the number.
  const args = ['.a=1', "it's", '', 'a b', '$HOME', 'one\ntwo', 'safe\u202eexe', '한글'];
  expect(formatCliCommand({ program: 'jq', args })).toBe(
    String.raw`jq .a=1 'it'\''s' '' 'a b' '$HOME' $'one\ntwo' $'safe\U0000202eexe' 한글`,
  );
});

test('drafts open filled in', () => {
  // The empty cc joins to an empty text, which linkTo leaves out, so the result has no cc.
  const mail = gmailComposeUrl({ to: ['a@b.c', 'd@e.f'], cc: [], subject: 'Hi & bye', body: 'One\n\nTwo' });
  expect(Object.fromEntries(new URL(mail).searchParams)).toEqual({
    view: 'cm',
    fs: '1',
    to: 'a@b.c,d@e.f',
    su: 'Hi & bye',
    body: 'One\n\nTwo',
  });
  // Null stands for a refused draft. An all-day end moves on by one day, over a month, a year or a
  // leap day: 2024-12-31 gives 20250101. Times keep their end and gain seconds.
  const cases: [string, string, string | null][] = [
    ['2025-03-05T09:30', '2025-03-05T10:00', '20250305T093000/20250305T100000'],
    ['2025-01-31', '2025-01-31', '20250131/20250201'],
    ['2024-12-30', '2024-12-31', '20241230/20250101'],
    ['2024-02-28', '2024-02-28', '20240228/20240229'],
    ['2025-03-05', '2025-03-05T10:00', null],
    ['2025-02-30', '2025-03-01', null],
    ['2025-03-05T25:00', '2025-03-05T26:00', null],
  ];
  for (const [start, end, dates] of cases) {
    const { success, output } = v.safeParse(calendarEventDraftSchema, { title: 'Exam', start, end });
    const url = success ? new URL(googleCalendarUrl(output, 'Asia/Seoul')) : null;
    expect([start, end, url?.searchParams.get('dates') ?? null]).toEqual([start, end, dates]);
  }
});
