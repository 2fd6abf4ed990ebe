/*
 * Describes how to load a note's PDFs from their component rows, handing out tab-ordered entries
 * with just an id, a title and whether the file is here.
 */
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { accountRead } from '#renderer/foundation/reads/reads.ts';
import { sortSlidesForTabs } from './slides-order.ts';

/** A note's PDFs. */
export const slidesRead = (accountId: AccountId, noteId: string) =>
  accountRead(accountId, {
    key: ['slides', noteId],
    tables: ['note_components'],
    noteId,
    parts: ['slides'],
    read: async ({ noteComponents }) => {
      const rows = await noteComponents.getByType(noteId, 'slides');
      // Sorted before the mapping, as the entries no longer carry display_order.
      return sortSlidesForTabs(rows).map(({ id, title, file_inode }) => ({
        componentId: id,
        title,
        /** False while another device has yet to send the file. */
        isHere: file_inode !== null,
      }));
    },
    failure: 'Failed to load the slides of a note:',
  });
