import type { Room } from '#main/foundation/room.ts';
import { WIKI_SETTINGS } from './settings.ts';

export const wiki: Room = { name: 'wiki', settings: [WIKI_SETTINGS] };
