/*
 * Fetches the channels or pages that a place argument can be set to, as pairs of an id and a name
 * to show. A loader is handed out uncalled, so nothing is fetched until its holder calls it.
 */
import { api } from '#bridge/client/window.ts';
import type { ToolStep } from '#shared/automations/program.ts';
import { holdsPlace, type Place } from './places.ts';

/** Fails with the code of what went wrong. */
export type PlaceLoader = () => Promise<readonly Place[]>;

const LOADERS: Readonly<Record<string, PlaceLoader>> = {
  async slack() {
    const { success, channels, error } = await api.slack.listChannels();
    // A reported failure becomes a rejection, so no caller takes it for an empty list.
    if (!success) throw new Error(error);
    return channels.map(({ id, name }) => ({ value: id, label: `#${name}` }));
  },
  async notion() {
    const { success, targets, error } = await api.notion.searchTargets({ pageSize: 50 });
    if (!success) throw new Error(error);
    return targets.map(({ id, title }) => ({ value: id, label: title || 'Untitled' }));
  },
};

/** Nothing for an argument that holds no place. */
export const placesFor = (step: ToolStep, argument: string): PlaceLoader | undefined =>
  holdsPlace(step, argument) ? LOADERS[step.service] : undefined;
