/*
 * Pins down where an address written in one page leads, given the pages that exist.
 */
import { expect, test } from 'vitest';
import { resolvePageLink } from './page-links.ts';

/**
 * heat.md exists twice on purpose: from physics/light.md the bare name leads to the top one,
 * './heat.md' to the neighbour.
 */
const PAGES = ['index.md', 'heat.md', 'physics/heat.md', 'physics/light.md', '물리/열 전달.md'];

// Each row holds address, page it stands on, and expected page.
test.each([
  ['physics/heat.md', 'index.md', 'physics/heat.md'],
  ['physics/heat.md', 'physics/light.md', 'physics/heat.md'],
  ['heat.md', 'physics/light.md', 'heat.md'],
  ['light.md#colours', 'physics/heat.md', 'physics/light.md'],
  ['./heat.md', 'physics/light.md', 'physics/heat.md'],
  ['../index.md', 'physics/light.md', 'index.md'],
  ['%EB%AC%BC%EB%A6%AC/%EC%97%B4%20%EC%A0%84%EB%8B%AC.md', 'index.md', '물리/열 전달.md'],
  ['not-yet.md', 'physics/light.md', 'not-yet.md'],
  ['https://example.com/heat.md', 'index.md', undefined],
  ['example.com', 'index.md', undefined],
])('%s on %s leads to %s', (address, from, page) => {
  expect(resolvePageLink(address, from, PAGES)).toBe(page);
});
