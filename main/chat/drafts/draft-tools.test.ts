/*
 * Checks the length limit of a draft's link right at its edge, and the percentage by which a
 * longer one has to shrink.
 */
import { expect, test } from 'vitest';
import { gmailComposeUrl } from '#shared/chat/tools/drafts.ts';
import { draftTools } from './draft-tools.ts';

test('a draft that doesn’t fit into a link says how much has to go', async () => {
  // An "x" stays one character when encoded, so `length` is exactly how far the link goes beyond
  // 8000.
  const room = 8000 - gmailComposeUrl({ subject: 'Hi', body: '' }).length - '&body='.length;
  const compose = (length: number) =>
    draftTools.composeGmail.execute({ subject: 'Hi', body: 'x'.repeat(room + length) });
  expect(await compose(0)).toContain('Nothing is sent until');
  await expect(compose(1)).rejects.toThrow(
    '(8001 of 8000 characters once encoded). Shorten the body by at least 1%',
  );
  await expect(compose(2000)).rejects.toThrow('at least 20%');
  // 4000 of 12000 characters are 33.3%, which is rounded up.
  await expect(compose(4000)).rejects.toThrow('at least 34%');
});
