import { randomUUID } from 'node:crypto';
import { isPlainObject } from '#shared/plain-object.ts';
import type { CloudAccounts } from './accounts.ts';
import { addIntegrationPages, type IntegrationConnections } from './integration-pages.ts';
import { findNotionFault, type NotionBlockInput } from './notion-rules.ts';
import type { ServiceServer } from './server.ts';

interface Page {
  readonly id: string;
  readonly parentId: string | null;
  title: string;
  /** Orvo may only write to those that the user has shared with it. */
  isShared: boolean;
  readonly blocks: NotionBlockInput[];
}

export interface CloudNotion extends IntegrationConnections {
  readonly pages: Page[];
  /** All words of a page, with its headings, a line for each block. */
  read(pageId: string): string;
  /** Why the latest page was refused. */
  lastFault: string | undefined;
  /** How long Notion takes for a hundred blocks. */
  pieceMs: number;
}

/** Blocks that Notion takes at once; the cloud sends a long page in pieces. */
const PIECE = 100;

/** A Notion with pages, and the cloud's way into it. Like the real one it refuses a whole page for one wrong block. */
export function addNotionRoutes(server: ServiceServer, accounts: CloudAccounts): CloudNotion {
  const connections = addIntegrationPages(server, accounts, {
    id: 'notion',
    name: 'Notion',
    place: { workspace: 'Physics' },
    status: () => ({ workspaceName: 'Physics' }),
  });
  const page = (title: string, parentId: string | null = null): Page => ({
    ...{ id: randomUUID(), parentId, title, isShared: true, blocks: [] },
  });
  const notion: CloudNotion = {
    ...connections,
    pages: [page('Lectures'), page('Seminar'), page('')],
    read: (pageId) => {
      const found = notion.pages.find(({ id }) => id === pageId);
      return (found?.blocks ?? []).map(wordsOf).join('\n');
    },
    lastFault: undefined,
    pieceMs: 0,
  };
  const answer = (data: object) => Response.json({ data });
  const refuse = (status: number, error: string) => Response.json({ error }, { status });
  const find = (id: unknown) => notion.pages.find((one) => one.id === id && one.isShared);

  async function add(target: Page, blocks: readonly NotionBlockInput[]): Promise<boolean> {
    notion.lastFault = findNotionFault(blocks);
    if (notion.lastFault) return false;
    for (let start = 0; start < blocks.length; start += PIECE) {
      if (notion.pieceMs > 0) await new Promise((done) => setTimeout(done, notion.pieceMs));
      target.blocks.push(...blocks.slice(start, start + PIECE));
    }
    return true;
  }
  const describe = ({ id }: Page) => answer({ id, url: `${server.url}/notion/pages/${id}` });

  connections.on('POST', 'search-targets', async (request) => {
    const { query = '', pageSize = 20 } = await request.json();
    const targets = notion.pages
      .filter(({ title, isShared }) => isShared && title.toLowerCase().includes(query.toLowerCase()))
      .slice(0, pageSize)
      .map(({ id, title }) => ({ id, title }));
    return answer({ targets });
  });
  connections.on('POST', 'export', async (request) => {
    const { parentPageId, title, sections } = await request.json();
    const parent = find(parentPageId);
    if (!parent) return refuse(400, 'unknown_parent');
    const made = page(title, parent.id);
    const blocks = (sections as { title: string; blocks: NotionBlockInput[] }[]).flatMap((section) => [
      heading(section.title),
      ...section.blocks,
    ]);
    if (!(await add(made, blocks))) return refuse(400, 'validation_error');
    notion.pages.push(made);
    return describe(made);
  });
  /** A new page: `{ parentPageId, title, text }`. Text after what a page holds: `{ pageId, text }`. */
  connections.on('POST', 'write', async (request) => {
    const { parentPageId, pageId, title = '', text = '' } = await request.json();
    const target = find(pageId ?? parentPageId);
    if (!target) return refuse(404, 'object_not_found');
    const written = pageId ? target : page(title, target.id);
    const lines = String(text).split('\n').filter(Boolean).map(paragraph);
    if (!(await add(written, lines))) return refuse(400, 'validation_error');
    if (!pageId) notion.pages.push(written);
    return describe(written);
  });
  server.on('GET', '/notion/pages/:id', (_request, { id = '' }) => new Response(notion.read(id)));
  return notion;
}

const line = (type: string, content: string): NotionBlockInput => ({
  object: 'block',
  type,
  [type]: { rich_text: content ? [{ type: 'text', text: { content } }] : [] },
});
const heading = (title: string) => line('heading_2', title);
const paragraph = (text: string) => line('paragraph', text);

/** In their order, wherever they stand. */
function wordsOf(value: unknown): string {
  if (Array.isArray(value)) {
    const isLine = value.every(
      (one) => isPlainObject(one) && (one.type === 'text' || one.type === 'equation'),
    );
    return value.map(wordsOf).join(isLine ? '' : '\n');
  }
  if (!isPlainObject(value)) return '';
  if (typeof value.content === 'string') return value.content;
  if (typeof value.expression === 'string') return value.expression;
  return Object.values(value).map(wordsOf).filter(Boolean).join('\n');
}
