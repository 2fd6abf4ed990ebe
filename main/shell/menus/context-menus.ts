import type { NoteOptionsChoice } from '#bridge/contract/context-menu.ts';
import type { Sender } from '#bridge/server/caller.ts';
import { safeSend } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import type { MenuItem, Point } from '#platform/desktop/desktop.ts';
import { type ContextMenuLabel, contextMenuLabel } from '#resources/texts/context-menus.ts';

const MAXIMUM_ACCOUNT_ID_LENGTH = 256;

const FOLDER_ACTIONS = ['rename', 'addNote', 'delete'] as const;
const NOTE_ACTIONS = ['rename', 'share', 'changeDate', 'delete'] as const;

/** Each operation opens its menu in the asking window, and tells nobody else what was chosen there. */
export function setupContextMenuHandlers(app: Pick<App, 'program' | 'desktop' | 'windowOf'>): void {
  const { program, desktop, windowOf } = app;
  const label = (key: ContextMenuLabel) => contextMenuLabel(key, getSupportedUserLanguage(program));
  const item = (id: string, key: ContextMenuLabel) => ({ id, label: label(key) });

  function popup(sender: Sender, items: MenuItem[], position: Point): Promise<string | null> {
    const window = windowOf(sender);
    return window ? desktop.menus.popup(window, items, position) : Promise.resolve(null);
  }

  createDomainHandlers('contextMenu', {
    showFolderMenu({ sender }, { folderId, position, accountId }) {
      checkAccountId(accountId);
      const items: MenuItem[] = [
        item('rename', 'rename'),
        item('addNote', 'addNote'),
        { type: 'separator' },
        item('delete', 'deleteFolder'),
      ];
      void popup(sender, items, position).then((choice) => {
        const action = FOLDER_ACTIONS.find((one) => one === choice);
        if (action) safeSend(sender, 'contextMenu:folderAction', { action, folderId, ...given(accountId) });
      });
    },

    showNoteMenu({ sender }, { noteId, position, accountId }) {
      checkAccountId(accountId);
      const items: MenuItem[] = [
        item('rename', 'rename'),
        item('share', 'shareNote'),
        item('changeDate', 'changeDate'),
        { type: 'separator' },
        item('delete', 'deleteNote'),
      ];
      void popup(sender, items, position).then((choice) => {
        const action = NOTE_ACTIONS.find((one) => one === choice);
        if (action) safeSend(sender, 'contextMenu:noteAction', { action, noteId, ...given(accountId) });
      });
    },

    async showNoteOptionsMenu({ sender }, { flattenFolderNotes, position, sort }) {
      const items: MenuItem[] = [
        { ...item('flatten', 'flattenFolderNotes'), type: 'check', checked: flattenFolderNotes },
        item('cleanUp', 'cleanupEmptyNotes'),
      ];
      if (sort) {
        const isByDate = sort.current === 'date';
        items.push(
          { type: 'separator' },
          {
            type: 'submenu',
            label: label('sort'),
            items: [
              { ...item('alphabetical', 'sortAlphabetical'), type: 'radio', checked: !isByDate },
              { ...item('date', 'sortByDate'), type: 'radio', checked: isByDate },
            ],
          },
        );
      }
      return NOTE_OPTIONS[(await popup(sender, items, position)) ?? ''] ?? null;
    },
  });
}

const NOTE_OPTIONS: Readonly<Record<string, NoteOptionsChoice>> = {
  flatten: { kind: 'toggleFlattenFolderNotes' },
  cleanUp: { kind: 'cleanupEmptyNotes' },
  alphabetical: { kind: 'sort', sort: 'alphabetical' },
  date: { kind: 'sort', sort: 'date' },
};

/** The page gets back what it said, and nothing where it said nothing. */
const given = (accountId: string | null | undefined) => (accountId === undefined ? {} : { accountId });

function checkAccountId(accountId: unknown): void {
  if (accountId === undefined || accountId === null) return;
  const isId =
    typeof accountId === 'string' && accountId.trim() !== '' && accountId.length <= MAXIMUM_ACCOUNT_ID_LENGTH;
  if (!isId) throw new Error('Invalid account ID');
}
