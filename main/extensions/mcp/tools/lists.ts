/*
 * Gathers a paged list into one array, asking for each further page with the cursor of the one
 * before. It ends when there is no cursor, when one comes back a second time, or at a limit.
 */
import { MAX_LIST_LENGTH, MAX_LISTED, MAX_PAGES } from '../constants.ts';

interface Page {
  readonly nextCursor?: string | undefined;
}

/** All that a server lists, page by page. What has no end is cut off. */
export async function readList<One, Result extends Page>(
  ask: (params: { cursor?: string }) => Promise<Result>,
  itemsOf: (page: Result) => readonly One[],
): Promise<One[]> {
  const items: One[] = [];
  const seen = new Set<string>();
  let room = MAX_LIST_LENGTH;
  let page = await ask({});
  for (;;) {
    for (const item of itemsOf(page)) {
      room -= JSON.stringify(item).length;
      if (room < 0 || items.length === MAX_LISTED) return items;
      items.push(item);
    }
    const { nextCursor } = page;
    // The first page needs no cursor, so at most MAX_PAGES + 1 pages are asked for.
    if (!nextCursor || seen.has(nextCursor) || seen.size === MAX_PAGES) return items;
    seen.add(nextCursor);
    page = await ask({ cursor: nextCursor });
  }
}
