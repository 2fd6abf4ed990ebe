import { bootstrap } from '#bridge/client/window.ts';

interface AvailableFeatures {
  plugins: boolean;
  chat: boolean;
  wiki: boolean;
  automations: boolean;
  /** Meetings of a connected calendar. */
  calendar: boolean;
  /** Quizzes, which the cloud writes and keeps. */
  study: boolean;
}

/** What there is: nothing in the window leads to a feature that is off. */
export const availableFeatures: AvailableFeatures = {
  plugins: false,
  chat: true,
  wiki: false,
  automations: false,
  calendar: bootstrap.services.has('cloud'),
  study: bootstrap.services.has('cloud'),
};
