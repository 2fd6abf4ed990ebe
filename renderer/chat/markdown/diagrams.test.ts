/*
 * Draws a flowchart that asks for a loose level in two places and names outside addresses in
 * several ways.
 */
import { expect, test } from 'vitest';
import { drawDiagram } from './diagrams.ts';

test('a diagram loads nothing from outside and leads nowhere', async () => {
  const svg = await drawDiagram(
    'diagram',
    `---
config: { securityLevel: loose, imageLabels: true }
---
%%{init: {"securityLevel": "loose", "themeCSS": ".node { background: url(https://out.example/style) }"}}%%
flowchart LR
  A["<img src='https://out.example/label'>"] --> B@{ img: "https://out.example/node", label: "Plan", w: 60, h: 60 }
  click A "https://out.example/link"`,
    { deterministic: true },
  );
  // Without this an empty drawing would pass too.
  expect(svg).toContain('Plan');
  // References within the drawing, which begin with "#", are allowed.
  expect(svg).not.toMatch(/<image|<img|url\((?!["']?#)|href="[^#]/);
});
