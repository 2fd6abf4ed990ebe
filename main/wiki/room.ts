import type { Room } from '#main/foundation/room.ts';
import { connectWikiSkill } from '#main/models/codex/home.ts';
import { readWikiSkill } from './agent/skill.ts';
import { WIKI_SETTINGS } from './settings.ts';

export const wiki: Room = {
  name: 'wiki',
  settings: [WIKI_SETTINGS],
  open: ({ program }) => connectWikiSkill(readWikiSkill(program.paths.resources)),
};
