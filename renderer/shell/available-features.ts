interface AvailableFeatures {
  /** Without it a press on a folder opens and closes it in the tree. */
  folderPage: boolean;
  search: boolean;
  plugins: boolean;
  chat: boolean;
  wiki: boolean;
  /** Meetings of a connected calendar. */
  calendar: boolean;
  study: boolean;
}

/** What there is: nothing in the window leads to a feature that is off. */
export const availableFeatures: AvailableFeatures = {
  folderPage: true,
  search: true,
  plugins: false,
  chat: false,
  wiki: false,
  calendar: false,
  study: false,
};
