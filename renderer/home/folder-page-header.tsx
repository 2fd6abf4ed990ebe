/*
 * Draws the top of a folder's page: a colour menu, the name or its rename field, a line of counts,
 * and the actions. It keeps no state about the folder; each change goes out through the tree
 * controller, and the new name, colour or rename mode comes back in through the props. Changing
 * the colour, sharing and the menu of further actions sit inside `AppOnlyArea`, while the button
 * that copies the share link stands outside it.
 */
import { Check, Ellipsis, Link, Upload } from 'lucide-react';
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { ContentMoveMenuItems } from '#renderer/accounts/content-moves.tsx';
import { AppOnlyArea } from '#renderer/foundation/app-only-area.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '#renderer/kit/dropdown-menu.tsx';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import { showToast } from '#renderer/kit/toast.tsx';
import { useCopied } from '#renderer/kit/use-copied.ts';
import type { FolderNode } from '#renderer/notes/tree-model.ts';
import { FolderColorDot } from '#renderer/sidebar/folders/folder-color-dot.tsx';
import { FolderColorGrid } from '#renderer/sidebar/folders/folder-color-grid.tsx';
import { FolderActionMenuItems } from '#renderer/sidebar/folders/folder-menu.tsx';
import { RenameField } from '#renderer/sidebar/rows/rename-field.tsx';
import type { SidebarTreeController } from '#renderer/sidebar/tree/tree-controller.tsx';

/** The folder's name and colour, what is in it, and what can be done with it. */
export function FolderPageHeader({
  folder,
  folderCount,
  noteCount,
  controller,
  shareUrl,
}: {
  folder: FolderNode;
  /**
   * Shown in the summary line only; nothing else here depends on the counts.
   */
  folderCount: number;
  noteCount: number;
  /**
   * Spread as a whole into `FolderActionMenuItems`, so a handler that the caller replaces or adds
   * takes effect in the menu as well as in the header's own buttons.
   */
  controller: SidebarTreeController;
  /**
   * With null the copy button is left out.
   */
  shareUrl: string | null;
}) {
  // Two namespaces are needed, so the second `t` gets another name: menu and button labels come
  // from `sidebar`, the counts from `emptyState`.
  const { t } = useTranslation('sidebar');
  const { t: tEmpty } = useTranslation('emptyState');
  // The one source of the colour for the dot, the grid's current choice and the menu, so the three
  // agree.
  const { color_hue: hue } = folder.originalData;
  // Handed to `RenameField` as the element around it. The `tabIndex` of -1 on the header lets code
  // focus it while the Tab key passes it by.
  const frame = useRef<HTMLElement>(null);
  // Taken out as a const, `onShareFolder` stays narrowed inside the click handler; read as
  // `controller.onShareFolder` it would count as possibly undefined there again. Without it there
  // is no share button.
  const { onShareFolder, onSetFolderColor } = controller;
  return (
    <header ref={frame} tabIndex={-1} className="flex items-start gap-4 outline-none">
      <div className="min-w-0 flex-1">
        <div className="flex items-start gap-1">
          <AppOnlyArea>
            <DropdownMenu>
              <DropdownMenuTrigger
                aria-label={t('setFolderColor')}
                className="mt-0.5 -ml-1 grid size-7 shrink-0 place-items-center rounded-md outline-none hover:bg-foreground/5 focus-visible:ring-2 focus-visible:ring-ring data-[state=open]:bg-foreground/10"
              >
                <FolderColorDot hue={hue} />
              </DropdownMenuTrigger>
              <DropdownMenuContent align="start">
                <FolderColorGrid currentHue={hue} onSelect={(next) => onSetFolderColor(folder.id, next)} />
              </DropdownMenuContent>
            </DropdownMenu>
          </AppOnlyArea>
          {controller.renamingFolderId === folder.id ? (
            <RenameField
              node={folder}
              frame={frame}
              onSave={(name) => controller.onFolderUpdate(folder.id, name)}
              onDone={controller.onRenamingComplete}
              className="h-8 font-semibold text-xl"
            />
          ) : (
            <h1 className="wrap-break-word min-w-0 font-semibold text-xl leading-8">{folder.name}</h1>
          )}
        </div>
        <p className="mt-0.5 text-muted-foreground text-sm tabular-nums">
          {tEmpty('folderSummary', { folderCount, noteCount })}
        </p>
      </div>
      <div className="flex shrink-0 items-center gap-0.5 text-muted-foreground">
        {shareUrl && <CopyLinkButton url={shareUrl} />}
        <AppOnlyArea>
          {onShareFolder && (
            <IconButton label={t('shareFolder')} onClick={() => onShareFolder(folder.id)}>
              <Upload aria-hidden />
            </IconButton>
          )}
          <DropdownMenu>
            <DropdownMenuTrigger asChild>
              <Button variant="ghost" size="icon-sm" aria-label={t('more')}>
                <Ellipsis aria-hidden />
              </Button>
            </DropdownMenuTrigger>
            <DropdownMenuContent align="end" className="min-w-48">
              <ContentMoveMenuItems surface="dropdown" node={folder} />
              <FolderActionMenuItems
                {...controller}
                folderId={folder.id}
                keywordsTarget={{ accountId: folder.accountId, folderId: folder.originalId }}
                currentHue={hue}
              />
            </DropdownMenuContent>
          </DropdownMenu>
        </AppOnlyArea>
      </div>
    </header>
  );
}

/**
 * Only drawn when there is a share link. It keeps its own copied state, so a copy draws this
 * button again and not the whole header.
 */
function CopyLinkButton({ url }: { url: string }) {
  const { t } = useTranslation('share');
  const [isCopied, tellCopied] = useCopied();
  const copy = async () => {
    try {
      // The browser may refuse the write, for example when the page lacks focus or permission. The
      // tick and the toast come after the await, so neither shows for a link that never reached
      // the clipboard; a refusal is only logged.
      await navigator.clipboard.writeText(url);
      tellCopied();
      showToast(t('copySuccess'));
    } catch (error) {
      console.error('Failed to copy folder share link:', error);
    }
  };
  return (
    <IconButton label={t('copy')} onClick={copy}>
      {isCopied ? <Check aria-hidden /> : <Link aria-hidden />}
    </IconButton>
  );
}
