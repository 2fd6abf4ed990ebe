import { ContextMenuItem, ContextMenuSeparator } from './context-menu.tsx';
import { DropdownMenuItem, DropdownMenuSeparator } from './dropdown-menu.tsx';

/** The same entries stand in the menu of a row's button and in its context menu. */
export type MenuSurface = 'dropdown' | 'context';

export const MENU_SURFACES = {
  dropdown: { Item: DropdownMenuItem, Separator: DropdownMenuSeparator },
  context: { Item: ContextMenuItem, Separator: ContextMenuSeparator },
};
