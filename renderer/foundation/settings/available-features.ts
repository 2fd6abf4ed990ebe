import { bootstrap } from '#bridge/client/window.ts';

interface AvailableFeatures {
  /** The page with what extends Orvo. */
  plugins: boolean;
  /** Where to get plugins, and where to send one's own. */
  pluginMarketplace: boolean;
  chat: boolean;
  wiki: boolean;
  automations: boolean;
  /** Meetings of a connected calendar. */
  calendar: boolean;
  /** Quizzes, which the cloud writes and keeps. */
  study: boolean;
  /** Invitations to workspaces, and notices. */
  inbox: boolean;
  /** Links that show notes to others. */
  sharing: boolean;
}

/** What there is: nothing in the window leads to a feature that is off. */
export const availableFeatures: AvailableFeatures = {
  plugins: true,
  pluginMarketplace: bootstrap.services.has('cloud'),
  chat: true,
  wiki: true,
  automations: bootstrap.services.has('cloud'),
  calendar: bootstrap.services.has('cloud'),
  study: bootstrap.services.has('cloud'),
  sharing: bootstrap.services.has('cloud'),
  inbox: bootstrap.services.has('sync') || bootstrap.services.has('announcements'),
};
