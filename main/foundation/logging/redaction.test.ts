import { expect, test } from 'vitest';
import { redactLogCredentials } from './redaction.ts';

test('credentials never reach the log, and everything else does', () => {
  const cases: [string, string][] = [
    ['Authorization: Basic dXNlcjpwYXNz extra\nAccept: */*', 'Authorization: [REDACTED]\nAccept: */*'],
    ['set-cookie: a=b; c=d', 'set-cookie: [REDACTED]'],
    ['x -----BEGIN RSA PRIVATE KEY-----\nabc\n-----END RSA PRIVATE KEY----- y', 'x [REDACTED PRIVATE KEY] y'],
    ['-----BEGIN PRIVATE KEY-----\ncut off', '[REDACTED PRIVATE KEY]'],
    [
      'GET https://me:pw@api.orvo.example/notes/1?key=5#top failed',
      'GET https://[REDACTED]@api.orvo.example/notes/1?[REDACTED] failed',
    ],
    ['orvo://sign-in#code', 'orvo://sign-in?[REDACTED]'],
    ['https://orvo.example/@someone', 'https://orvo.example/@someone'],
    ['sent bearer abc.def, then more', 'sent bearer [REDACTED], then more'],
    ['got eyJhbGciOi.eyJzdWIi.c2ln and xoxb-12-ab', 'got [REDACTED] and [REDACTED]'],
    ['ghp_abc github_pat_1_a sk-abcdefghijkl sk-short', '[REDACTED] [REDACTED] [REDACTED] sk-short'],
    [
      `{ apiKey: 'it\\'s', "access_token": "a b", port: 5 }`,
      `{ apiKey: [REDACTED], "access_token": [REDACTED], port: 5 }`,
    ],
    ['body {\\"password\\":\\"abc\\"}', 'body {\\"password\\":[REDACTED]}'],
    [
      'client-secret=abc; max_tokens: 5, otp = 123456',
      'client-secret=[REDACTED]; max_tokens: 5, otp = [REDACTED]',
    ],
    ['state%3D1%26code%3Dabc%26x%3D2', 'state%3D1%26code%3D[REDACTED]%26x%3D2'],
  ];
  for (const [text, redacted] of cases) expect(redactLogCredentials(text)).toBe(redacted);
});

test('long texts without any are done at once', { timeout: 5000 }, () => {
  for (const part of ['a', 'a+', 'a.b-']) {
    const text = part.repeat(500_000);
    expect(redactLogCredentials(text)).toBe(text);
  }
});
