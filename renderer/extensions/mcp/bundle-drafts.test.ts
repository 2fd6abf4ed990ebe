/*
 * Checks that turning a bundle's stored values into drafts and back loses nothing, and how blank,
 * changed and malformed drafts are read.
 */
import { expect, test } from 'vitest';
import type { McpBundleConfig } from '#shared/mcp/servers.ts';
import { draftsToInput, initialDraft } from './bundle-drafts.ts';

/**
 * Has a field for each way of converting: a list, a number, a switch, a secret with a stored
 * value, and a text without one.
 */
const config: McpBundleConfig = {
  serverId: 's',
  bundleName: 'files',
  fields: {
    folders: { type: 'directory', multiple: true },
    depth: { type: 'number', title: 'Depth' },
    hidden: { type: 'boolean' },
    token: { type: 'string', sensitive: true },
    name: { type: 'string' },
  },
  values: { folders: ['/a', '/b'], depth: 3, hidden: true, token: 'old' },
  configuredSecrets: ['token'],
  missingRequired: [],
};
const drafts = Object.fromEntries(
  Object.entries(config.fields).map(([key, field]) => [key, initialDraft(field, config, key)]),
);

test('the settings of a bundle come back as they were, and an empty secret stays what it is', () => {
  expect(drafts).toEqual({ folders: '/a\n/b', depth: '3', hidden: true, token: '', name: '' });
  expect(draftsToInput(config, drafts)).toEqual({
    folders: ['/a', '/b'],
    depth: 3,
    hidden: true,
    name: null,
  });
  // Lines are trimmed and blank ones dropped, so " /c \n\n" gives ["/c"]. A blank number becomes
  // null, while a secret keeps its trailing space.
  const changed = { ...drafts, folders: ' /c \n\n', depth: ' ', token: 'new ' };
  expect(draftsToInput(config, changed)).toMatchObject({ folders: ['/c'], depth: null, token: 'new ' });
  expect(() => draftsToInput(config, { ...drafts, depth: '12a' })).toThrow('"Depth" must be a number');
});
