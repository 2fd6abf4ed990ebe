import { createHash } from 'node:crypto';
import { setImmediate as letOthersWork } from 'node:timers/promises';
import type { CodexDynamicTool } from '#main/models/codex/threads.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { LOG_PAGE, MAX_FILE_CONTENT_LENGTH, MAX_FILES_PER_CALL } from '../constants.ts';
import {
  listWikiPages,
  readWikiFile,
  readWikiFileIfExists,
  resolveWikiPath,
  saveWikiFile,
} from '../pages/wiki-files.ts';

/** The agent's only way to change pages. */

export interface WikiFileWrite {
  readonly path: string;
  readonly content: string;
}

/**
 * What a conversation with the agent knows of the pages. The agent gives back whole pages, so one that somebody else has
 * changed since would lose that change.
 */
export class KnownPages {
  readonly #hashes: Map<string, string>;

  private constructor(hashes: Map<string, string>) {
    this.#hashes = hashes;
  }

  /** Before the agent reads any of them. */
  static async read(): Promise<KnownPages> {
    const hashes = new Map<string, string>();
    for (const page of [...(await listWikiPages()), LOG_PAGE]) {
      const text = await readWikiFile(page).catch(() => undefined);
      if (text !== undefined) hashes.set(page, hashOf(text));
    }
    return new KnownPages(hashes);
  }

  /** Whether somebody else has changed it. Each change is told once: by then the agent has been asked to look. */
  takeChange(page: string, text: string | undefined): boolean {
    const before = this.#hashes.get(page);
    if (text === undefined) return this.#hashes.delete(page);
    this.wasWritten(page, text);
    return this.#hashes.get(page) !== before;
  }

  wasWritten(page: string, text: string): void {
    this.#hashes.set(page, hashOf(text));
  }
}

const hashOf = (text: string) => createHash('sha256').update(text).digest('base64url');

export interface PageWriterOptions {
  readonly known: KnownPages;
  /** Nothing is written once it is aborted. */
  readonly signal: AbortSignal;
  /** A page other than the log now has another text. */
  onChanged?(page: string): void;
  /** The disk takes nothing: no further call would work. */
  onDiskFailure?(error: Error): void;
}

const DISK_FAILURES = new Set(['ENOSPC', 'EDQUOT', 'EROFS', 'EACCES', 'EPERM', 'EIO']);

/** The next file wouldn't get onto the disk either. */
export const isDiskFailure = (error: unknown): error is NodeJS.ErrnoException =>
  error instanceof Error && DISK_FAILURES.has((error as NodeJS.ErrnoException).code ?? '');

export function createWikiWriteTool(options: PageWriterOptions): CodexDynamicTool {
  return {
    name: 'write_wiki_files',
    description:
      "Creates or replaces markdown files in Orvo's wiki. Give the complete final content of every file. This is the only permitted way to modify wiki files.",
    inputSchema: INPUT_SCHEMA,
    execute: (input) => writePages(parseWikiFileWrites(input), options),
  };
}

const INPUT_SCHEMA = {
  type: 'object',
  properties: {
    files: {
      type: 'array',
      minItems: 1,
      maxItems: MAX_FILES_PER_CALL,
      items: {
        type: 'object',
        properties: {
          path: {
            type: 'string',
            description: 'Wiki-root-relative markdown path, for example "index.md" or "topic/article.md"',
          },
          content: { type: 'string', description: 'The complete final UTF-8 markdown file content' },
        },
        required: ['path', 'content'],
        additionalProperties: false,
      },
    },
  },
  required: ['files'],
  additionalProperties: false,
};

/** Fails with what the agent can put right. */
export function parseWikiFileWrites(input: unknown): WikiFileWrite[] {
  const files = isPlainObject(input) ? input.files : undefined;
  if (!Array.isArray(files) || files.length === 0 || files.length > MAX_FILES_PER_CALL) {
    throw new Error(`files must be a non-empty array with at most ${MAX_FILES_PER_CALL} entries`);
  }
  const paths = new Set<string>();
  return files.map((file: unknown, index) => {
    if (!isPlainObject(file) || typeof file.path !== 'string' || typeof file.content !== 'string') {
      throw new Error(`files[${index}] must contain string path and content`);
    }
    const { content } = file;
    if (content.length > MAX_FILE_CONTENT_LENGTH) {
      throw new Error(`files[${index}].content exceeds ${MAX_FILE_CONTENT_LENGTH} characters`);
    }
    const path = file.path.replaceAll('\\', '/');
    const segments = path.split('/');
    if (segments.some((segment) => segment.startsWith('.')) || segments[0] === 'raw') {
      throw new Error('Hidden paths and raw/ are not writable wiki pages');
    }
    resolveWikiPath(path);
    if (!path.endsWith('.md')) throw new Error('Only markdown files can be saved to the wiki');
    if (paths.has(path)) throw new Error(`Duplicate wiki path: ${path}`);
    paths.add(path);
    // There is no way to delete a page, and none to empty it.
    if (content.trim() === '') throw new Error(`files[${index}].content is empty`);
    return { path, content };
  });
}

async function writePages(
  files: readonly WikiFileWrite[],
  { known, signal, onChanged, onDiskFailure }: PageWriterOptions,
): Promise<{ saved: string[] }> {
  const saved: string[] = [];
  const changedByOthers: string[] = [];
  for (const { path, content } of files) {
    signal.throwIfAborted();
    const before = readWikiFileIfExists(path);
    if (known.takeChange(path, before)) {
      changedByOthers.push(path);
      continue;
    }
    try {
      saveWikiFile(path, content);
    } catch (error) {
      if (isDiskFailure(error)) onDiskFailure?.(error);
      throw error;
    }
    known.wasWritten(path, content);
    saved.push(path);
    if (before !== content && path !== LOG_PAGE) onChanged?.(path);
    await letOthersWork();
  }
  if (changedByOthers.length === 0) return { saved };
  const rest = saved.length > 0 ? ` The others were saved: ${saved.join(', ')}.` : '';
  throw new Error(
    `Not saved, since the user has changed or deleted them since you read them: ${changedByOthers.join(', ')}. Read them again, keep what the user wrote, then write them once more.${rest}`,
  );
}
