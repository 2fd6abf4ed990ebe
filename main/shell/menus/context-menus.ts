/*
 * Shows the options menu of the list of notes when a page asks for it, and answers with what was
 * chosen. The page sends the present state, from which the check marks are set; the id that the
 * popup returns is translated into a choice. Nothing is changed here: acting on the choice is left
 * to the page.
 */
import type { NoteOptionsChoice } from '#bridge/contract/context-menu.ts';
import type { Sender } from '#bridge/server/caller.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import type { MenuItem, Point } from '#platform/desktop/desktop.ts';
import { type ContextMenuLabel, contextMenuLabel } from '#resources/texts/context-menus.ts';

/** What the list of notes offers opens in the asking window. */
export function setupContextMenuHandlers(app: Pick<App, 'program' | 'desktop' | 'windowOf'>): void {
  const { program, desktop, windowOf } = app;
  // Read for each label, so a new language shows in the next menu that opens.
  const label = (key: ContextMenuLabel) => contextMenuLabel(key, getSupportedUserLanguage(program));
  const item = (id: string, key: ContextMenuLabel) => ({ id, label: label(key) });

  // A sender without a window gets null, as if nothing had been chosen.
  function popup(sender: Sender, items: MenuItem[], position: Point): Promise<string | null> {
    const window = windowOf(sender);
    return window ? desktop.menus.popup(window, items, position) : Promise.resolve(null);
  }

  createDomainHandlers('contextMenu', {
    async showNoteOptionsMenu({ sender }, { flattenFolderNotes, position, sort }) {
      const items: MenuItem[] = [
        { ...item('flatten', 'flattenFolderNotes'), type: 'check', checked: flattenFolderNotes },
        item('cleanUp', 'cleanupEmptyNotes'),
      ];
      // Without sort the menu ends after its first two items.
      if (sort) {
        // One flag sets both radio items, so exactly one of them is marked.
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
      // Null from the popup and an id without an entry both become null for the page.
      return NOTE_OPTIONS[(await popup(sender, items, position)) ?? ''] ?? null;
    },
  });
}

/**
 * The keys must equal the ids of the items above; an item whose id is missing here would show, but
 * choosing it would have no effect.
 */
const NOTE_OPTIONS: Readonly<Record<string, NoteOptionsChoice>> = {
  flatten: { kind: 'toggleFlattenFolderNotes' },
  cleanUp: { kind: 'cleanupEmptyNotes' },
  alphabetical: { kind: 'sort', sort: 'alphabetical' },
  date: { kind: 'sort', sort: 'date' },
};
