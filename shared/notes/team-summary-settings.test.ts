/*
 * Feeds workspace settings through the resolver as JSON, malformed ones included, and checks that
 * readable parts survive with prefixed ids.
 */
import { expect, test } from 'vitest';
import { resolveWorkspaceSummarySettings } from './team-summary-settings.ts';

test('what another client has written wrongly into the settings of a workspace costs only itself', () => {
  const template = { id: 'a', name: 'Brief', prompt: 'Be brief.' };
  const resolve = (settings: unknown) => resolveWorkspaceSummarySettings(null, JSON.stringify(settings));
  const read = { templates: [{ ...template, id: 'workspace:a', scope: 'workspace' }] };
  // Null and the entry with a numeric id are filtered out; a default or keywords of the wrong type
  // leave no key.
  expect(resolve({ templates: [null, { id: 5 }, template], defaultTemplateId: {}, keywords: [1] })).toEqual(
    read,
  );
  expect(resolve({ templates: [template], defaultTemplateId: 'a', keywords: 'Kestrel' })).toEqual({
    ...read,
    defaultTemplateId: 'workspace:a',
    keywords: 'Kestrel',
  });
  expect(resolve(null)).toEqual({ templates: [] });
});
