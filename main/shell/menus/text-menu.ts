import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import type { ContextMenuRequest, Desktop, DesktopProcess, MenuItem } from '#platform/desktop/desktop.ts';
import { type ApplicationMenuLabels, applicationMenuLabels } from '#resources/texts/application-menu.ts';
import { itemForKeys } from './application-menu.ts';

/** In every window a right click on text offers what can be done with it, unless the page has a menu of its own there. */
export function offerTextMenu(program: DesktopProcess, desktop: Desktop): () => void {
  return desktop.windows.onCreated((window) => {
    window.on('contextMenuRequested', (request) => {
      const items = textMenuItems(applicationMenuLabels(getSupportedUserLanguage(program)), request);
      if (items.length > 0) void desktop.menus.popup(window, items, request.at);
    });
  });
}

function textMenuItems(labels: ApplicationMenuLabels, request: ContextMenuRequest): MenuItem[] {
  const { isEditable, hasSelection } = request;
  const copy = { ...itemForKeys(labels, 'copy', 'C'), enabled: hasSelection };
  if (!isEditable) return hasSelection ? [copy] : [];
  return [
    { ...itemForKeys(labels, 'cut', 'X'), enabled: hasSelection },
    copy,
    itemForKeys(labels, 'paste', 'V'),
    { type: 'separator' },
    itemForKeys(labels, 'selectAll', 'A'),
  ];
}
