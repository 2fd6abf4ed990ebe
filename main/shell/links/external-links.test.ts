/*
 * Checks which parts of a mail link survive plainMailLink, comparing whole addresses.
 */
import { expect, test } from 'vitest';
import { plainMailLink } from './external-links.ts';

test('a mail link says to whom, about what and with which words, and nothing else', () => {
  // Names match in either case and values stay encoded, so %26 splits nothing. An encoded name
  // such as %61ttach isn't decoded and falls away, as does what follows #.
  const cases: [string, string][] = [
    ['mailto:ann@example.com', 'mailto:ann@example.com'],
    [
      'mailto:ann@example.com?Subject=A%26B%20c&body=x%0Ay',
      'mailto:ann@example.com?Subject=A%26B%20c&body=x%0Ay',
    ],
    ['mailto:a@b.c?attach=/etc/passwd&subject=Hi&bcc=eve@example.com', 'mailto:a@b.c?subject=Hi'],
    ['mailto:a@b.c?%61ttach=/etc/passwd&attachment=x#&attach=y', 'mailto:a@b.c'],
  ];
  for (const [link, plain] of cases) expect(plainMailLink(new URL(link))).toBe(plain);
});
