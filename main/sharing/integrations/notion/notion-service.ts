import type { App } from '#main/foundation/app.ts';
import { noteTitleOrFallback } from '#shared/notes/note-title.ts';
import type { IntegrationAnswer, NotionStatus, NotionTarget } from '#shared/sharing/integrations.ts';
import { EXPORT_TIMEOUT_MS } from '../constants.ts';
import { answerOf, askIntegration, type CodeOf, RefusedError } from '../integration-cloud.ts';
import { IntegrationConnection } from '../integration-connection.ts';
import type { NotionSectionOptions } from './notion-sections.ts';

export interface NotionExportOptions extends NotionSectionOptions {
  /** The page under which the new one stands. */
  parentPageId: string;
  /** True when absent. */
  useTabs?: boolean | undefined;
}

export interface NotionSearch {
  query?: string | undefined;
  pageSize?: number | undefined;
}

/** The page that was written, as the cloud describes it. */
export interface NotionPage {
  id?: string;
  url?: string;
}

const WRITE_CODES: Readonly<Record<number, string>> = {
  400: 'invalid_request',
  409: 'not_connected',
  429: 'rate_limited',
};
const codeOfExport: CodeOf = (status) => WRITE_CODES[status];
/** Notion says the same of a page that is gone and of one that was never shared with Orvo. */
const codeOfWrite: CodeOf = (status) => (status === 404 ? 'page_not_shared' : WRITE_CODES[status]);

/** Notion, through the cloud, for the account whose work is running. Failures are answers; nothing is tried again. */
export class NotionService {
  readonly #connection: IntegrationConnection;

  constructor(app: Pick<App, 'openExternalHttps'>) {
    this.#connection = new IntegrationConnection('notion', app);
  }

  connect(): Promise<IntegrationAnswer> {
    return this.#connection.connect();
  }

  handleConnectCallback(url: string): void {
    this.#connection.handleLink(url);
  }

  async disconnect(): Promise<NotionStatus> {
    await answerOf('[Notion] Disconnect', async () => {
      await askIntegration('notion/disconnect', { method: 'POST' });
      return {};
    });
    return { connected: false };
  }

  /** Disconnected, too, while nobody can say. */
  async getStatus(): Promise<NotionStatus> {
    const answer = await answerOf('[Notion] Status check', async () => ({
      status: await readData<NotionStatus>(askIntegration('notion/status')),
    }));
    return answer.success && answer.status.connected === true ? answer.status : { connected: false };
  }

  /** Pages that Orvo may write under. */
  async searchTargets(
    search: NotionSearch,
  ): Promise<{ success: boolean; targets: NotionTarget[]; error?: string }> {
    const answer = await answerOf('[Notion] Search targets', async () => {
      const request = { method: 'POST', body: search, codeOf: codeOfConnection } as const;
      const { targets } = await readData<{ targets?: NotionTarget[] }>(
        askIntegration('notion/search-targets', request),
      );
      return { targets: targets ?? [] };
    });
    return answer.success ? answer : { ...answer, targets: [] };
  }

  /** Also "note_not_found", "no_content", "invalid_request", "rate_limited". */
  exportNote(noteId: string, options: NotionExportOptions): Promise<IntegrationAnswer<NotionPage>> {
    const { parentPageId, useTabs = true, ...wanted } = options;
    return answerOf('[Notion] Export', async () => {
      const [{ collectNoteData }, { buildNotionExportSections }] = await Promise.all([
        import('../../collect-note.ts'),
        import('./notion-sections.ts'),
      ]);
      const note = await collectNoteData(noteId);
      if (!note) throw new RefusedError('note_not_found');
      const sections = buildNotionExportSections(note, wanted);
      if (sections.length === 0) throw new RefusedError('no_content');
      const body = { parentPageId, title: noteTitleOrFallback(note.noteTitle), sections, useTabs };
      return write('notion/export', body, codeOfExport);
    });
  }

  /**
   * A new page, or text after what a page holds: the cloud says what a request may be. Also "page_not_shared",
   * "invalid_request", "rate_limited".
   */
  write(request: object): Promise<IntegrationAnswer<NotionPage>> {
    return answerOf('[Notion] Write', () => write('notion/write', request, codeOfWrite));
  }
}

const codeOfConnection: CodeOf = (status) => (status === 409 ? 'not_connected' : undefined);

const write = (path: string, body: object, codeOf: CodeOf) =>
  readData<NotionPage>(askIntegration(path, { method: 'POST', body, codeOf, timeoutMs: EXPORT_TIMEOUT_MS }));

async function readData<Data extends object>(reply: Promise<unknown>): Promise<Data> {
  return ((await reply) as { data?: Data } | null)?.data ?? ({} as Data);
}
