import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { CodexSkill } from '#main/models/codex/home.ts';

/** Stands in the front matter of SKILL.md, too. Turns begin with it behind a dollar sign. */
export const ORVO_WIKI_SKILL_NAME = 'orvo-wiki';

const TEXTS = ['SKILL.md', 'references/page-template.md', 'references/archive-template.md'];

/** How the wiki is written, as Codex reads it. */
export function readWikiSkill(resources: string): CodexSkill {
  const texts = TEXTS.map((name) => ({
    path: name,
    content: readFileSync(path.join(resources, 'wiki-skill', name), 'utf8'),
  }));
  const icon = readFileSync(path.join(resources, 'icons', 'orvo.png'), 'base64');
  return {
    name: ORVO_WIKI_SKILL_NAME,
    files: [...texts, { path: 'assets/orvo.png', content: icon, encoding: 'base64' }],
  };
}
