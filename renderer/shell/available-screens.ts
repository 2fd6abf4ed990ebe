interface AvailableScreens {
  /** Without it a press on a folder opens and closes it in the tree. */
  folderPage: boolean;
  search: boolean;
  plugins: boolean;
  chat: boolean;
  wiki: boolean;
}

/** The screens that there are: nothing in the window leads to one that is off. */
export const availableScreens: AvailableScreens = {
  folderPage: false,
  search: false,
  plugins: false,
  chat: false,
  wiki: false,
};
