/*
 * Pins fixed results of getEmailColor and WorkspaceIcon, rendered to plain markup without a
 * browser.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { getEmailColor, WorkspaceIcon } from './workspace-icon.tsx';

test('a space has the same colour and letters on every device', () => {
  expect(getEmailColor('')).toContain('muted');
  // The hash goes 97, 3105, 96354, and 96354 % 8 is 2, the place of purple.
  expect(getEmailColor('abc')).toContain('purple');
  const letters = (kind: Parameters<typeof WorkspaceIcon>[0]['kind']) =>
    renderToStaticMarkup(<WorkspaceIcon kind={kind} />).replace(/<[^>]*>/g, '');
  expect(letters({ teamName: 'a b' })).toBe('AB');
  expect(letters({ teamName: '👩‍🔬 Lab' })).toBe('👩‍🔬L');
  expect(letters({ personalEmail: 'ann.bell@example.com' })).toBe('AB');
});
