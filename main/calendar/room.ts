import type { Room } from '#main/foundation/room.ts';
import { setupCalendarHandlers } from './google-calendar-service.ts';

export const calendar: Room = { name: 'calendar', operations: setupCalendarHandlers };
