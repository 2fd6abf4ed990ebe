/*
 * Renders the actions of a folder as menu items that work in either kind of menu. The surface
 * picks the matching item and separator components from one table, so it has to be handed to each
 * item and separator and must agree with the menu around them. Most actions go to the callbacks of
 * the sidebar tree with the folder's node id, while the keywords action opens its dialog through a
 * window event. Sharing and colours appear only when their callbacks are given.
 */
import { BookOpen, FolderPlus, Palette, PenLine, Share, SquarePen, Trash2 } from 'lucide-react';
import { type ComponentProps, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { appOnly } from '#renderer/foundation/web-build.ts';
import { MENU_SURFACES, type MenuSurface } from '#renderer/kit/menu-surface.ts';
import type { SidebarTreeController } from '../tree/tree-controller.tsx';
import { FolderColorGrid } from './folder-color-grid.tsx';
import { type FolderKeywordsTarget, openFolderKeywordsDialog } from './folder-keywords-dialog.tsx';

export function FolderMenuActionItem({
  surface = 'dropdown',
  onClick,
  ...props
}: Omit<ComponentProps<'div'>, 'onClick' | 'onSelect' | 'ref'> & {
  surface?: MenuSurface;
  onClick: () => void;
  variant?: 'destructive';
}) {
  const { Item } = MENU_SURFACES[surface];
  // The props come last, so variant, class names and children reach the item. The type leaves out
  // onSelect, which keeps callers from replacing the wrapped handler by accident.
  return <Item onSelect={appOnly(onClick)} {...props} />;
}

export function FolderMenuSeparator({ surface = 'dropdown' }: { surface?: MenuSurface }) {
  const { Separator } = MENU_SURFACES[surface];
  return <Separator />;
}

/** What can be done with a folder, for a context menu or a drop-down. */
export function FolderActionMenuItems({
  folderId,
  onAddFolderToFolder,
  onAddNoteToFolder,
  onStartFolderRename,
  onShareFolder,
  keywordsTarget,
  onFolderDelete,
  currentHue = null,
  onSetFolderColor,
  surface = 'dropdown',
}: Pick<
  SidebarTreeController,
  'onAddFolderToFolder' | 'onAddNoteToFolder' | 'onStartFolderRename' | 'onShareFolder' | 'onFolderDelete'
> & {
  /** The folder's node id. */
  folderId: string;
  /**
   * Carries its own account and folder id: the dialog looks the folder up by that id, whereas
   * folderId above is the id of a node in the tree.
   */
  keywordsTarget: FolderKeywordsTarget;
  currentHue?: number | null;
  /** Absent: the menu offers no colours. */
  onSetFolderColor?: SidebarTreeController['onSetFolderColor'];
  surface?: MenuSurface;
}) {
  const { t } = useTranslation('sidebar');
  // The colour entry uses this item directly because its handler needs the select event, which
  // FolderMenuActionItem does not offer in its onClick. It only moves the focus, so it goes
  // without appOnly; the choice of a colour is wrapped instead.
  const { Item } = MENU_SURFACES[surface];
  const colors = useRef<HTMLDivElement>(null);
  return (
    <>
      <FolderMenuActionItem surface={surface} onClick={() => onAddFolderToFolder(folderId)}>
        <FolderPlus aria-hidden />
        {t('addFolder')}
      </FolderMenuActionItem>
      <FolderMenuActionItem surface={surface} onClick={() => onAddNoteToFolder(folderId)}>
        <SquarePen aria-hidden />
        {t('addNote')}
      </FolderMenuActionItem>
      <FolderMenuActionItem surface={surface} onClick={() => onStartFolderRename(folderId)}>
        <PenLine aria-hidden />
        {t('rename')}
      </FolderMenuActionItem>
      {onShareFolder && (
        <FolderMenuActionItem surface={surface} onClick={() => onShareFolder(folderId)}>
          <Share aria-hidden />
          {t('shareFolder')}
        </FolderMenuActionItem>
      )}
      <FolderMenuActionItem surface={surface} onClick={() => openFolderKeywordsDialog(keywordsTarget)}>
        <BookOpen aria-hidden />
        {t('folderKeywords')}
      </FolderMenuActionItem>
      {onSetFolderColor && (
        <>
          <FolderMenuSeparator surface={surface} />
          <Item
            onSelect={(event) => {
              // The arrow keys of a menu pass by the colours: from here the keyboard gets in.
              event.preventDefault();
              // Takes the first button inside the wrapper around the grid, and does nothing if
              // there is none.
              colors.current?.querySelector('button')?.focus();
            }}
          >
            <Palette aria-hidden />
            {t('setFolderColor')}
          </Item>
          <div ref={colors}>
            <FolderColorGrid
              currentHue={currentHue}
              onSelect={appOnly((hue: number | null) => onSetFolderColor(folderId, hue))}
            />
          </div>
        </>
      )}
      <FolderMenuSeparator surface={surface} />
      <FolderMenuActionItem surface={surface} variant="destructive" onClick={() => onFolderDelete(folderId)}>
        <Trash2 aria-hidden />
        {t('delete')}
      </FolderMenuActionItem>
    </>
  );
}
