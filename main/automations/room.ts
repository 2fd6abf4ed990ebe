import type { Room } from '#main/foundation/room.ts';
import { AUTOMATIONS_SETTINGS, ROUTINES_SETTINGS } from './settings.ts';

export const automations: Room = { name: 'automations', settings: [ROUTINES_SETTINGS, AUTOMATIONS_SETTINGS] };
