/*
 * Checks the wiki's files on disk from several sides: which files count as pages and in what
 * order, how the formerly shared wiki passes to one account, what the agent's writing tool
 * refuses, and how a note is turned into text for the agent. Each test works in a library of its
 * own that is removed afterwards. `put` writes straight to the disk and so plays the user or
 * another program, while `saveWikiFile` and the writing tool go through the checks under test.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import type { NoteComponent } from '#shared/notes/note-component.ts';
import { createWikiWriteTool, KnownPages, parseWikiFileWrites } from './agent/page-writer.ts';
import { readWikiSkill } from './agent/skill.ts';
import { buildNoteSourcePacket, splitPacket } from './agent/source-packet.ts';
import { MAX_FILES_PER_CALL, NOTE_SEPARATOR_MARKER } from './constants.ts';
import { getSharedWikiPath, moveSharedWiki, removeRestOfSharedWiki } from './pages/shared-wiki.ts';
import {
  canChangeTree,
  getWikiTree,
  hasWikiPages,
  listWikiPages,
  purgeWikiFiles,
  readWikiFile,
  resolveWikiPath,
  saveWikiFile,
} from './pages/wiki-files.ts';

let library: TestLibrary;

beforeEach(() => {
  library = createTestLibrary();
});

afterEach(() => library.remove());

/** As somebody else writes it, past every check. */
function put(page: string, text = page): void {
  const file = library.path(`wiki/${page}`);
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, text);
}

describe('the pages of a wiki', () => {
  test('shows the index, then folders, then pages, and nothing that is no page', async () => {
    // None of these is a page: the log at the top, `raw` and dotted folders at whatever depth, and
    // endings other than a lowercase `.md`.
    for (const page of ['log.md', 'raw/a.md', 'topic/raw/b.md', '.git/c.md', 'topic/d.MD', 'only/e.txt'])
      put(page);
    expect(await hasWikiPages()).toBe(false);
    expect(await getWikiTree()).toEqual([]);

    // A log inside a folder is an ordinary page, unlike the one at the top. Numbers in names sort
    // by value, so '2.md' precedes '10.md', which plain text order would turn round.
    for (const page of ['10.md', '2.md', 'index.md', 'topic/log.md']) put(page);
    expect(await hasWikiPages()).toBe(true);
    expect(await listWikiPages()).toEqual(['index.md', 'topic/log.md', '2.md', '10.md']);
    // The folder comes right after the index. It also holds 'raw/b.md' and 'd.MD' from above, and
    // neither appears among its children.
    expect((await getWikiTree())[1]).toMatchObject({
      id: 'topic',
      type: 'directory',
      children: [{ name: 'log.md' }],
    });
    // Judged by the path alone: 'folder' doesn't exist here and still counts, since a name without
    // an ending may be that of a folder.
    expect(['a/b.md', 'folder', 'log.md', 'raw/a.md', '.a.md', 'a.md.tmp'].filter(canChangeTree)).toEqual([
      'a/b.md',
      'folder',
    ]);
  });

  test('keeps every path inside, and its folder when all is deleted', async () => {
    const root = library.path('wiki');
    // Paths that end at the root itself are allowed; 'a/..' goes down one step and back up.
    for (const page of ['', '.', 'a/..']) expect(resolveWikiPath(page)).toBe(root);
    // The last one goes down one step and up two, and so ends beside the wiki.
    for (const page of ['../a.md', '/etc/passwd', 'a/../../b.md'])
      expect(() => resolveWikiPath(page)).toThrow('outside the wiki directory');

    saveWikiFile('new/folder/page.md', 'Text');
    // Not shown as a page, but emptying the wiki has to remove it too.
    put('.hidden');
    expect(await readWikiFile('new/folder/page.md')).toBe('Text');
    await purgeWikiFiles();
    // `readdirSync` would throw if the folder itself had been deleted.
    expect(readdirSync(root)).toEqual([]);
  });
});

describe('the wiki that all accounts shared', () => {
  const putShared = (page: string, text: string) => {
    const file = path.join(getSharedWikiPath(), page);
    mkdirSync(path.dirname(file), { recursive: true });
    writeFileSync(file, text);
  };
  // Does the work as a second account with a storage root of its own, so it has another wiki than
  // the rest of the test.
  const other = <T>(work: () => T) =>
    runWithAccountOperation(
      { accountId: 'u', dataStore: library.store, storageRoot: library.path('../other'), auth: null },
      work,
    );

  test('goes to one of them, which keeps its own pages and lists the others', async () => {
    // This index already links 'old.md', which matters for the rows added below.
    put('index.md', '# Index\n\n- [Old](old.md): known\n\n');
    put('mine.md', 'Mine');
    putShared('index.md', 'Theirs');
    putShared('mine.md', 'Theirs');
    putShared('old.md', 'Old');
    putShared('my topic/new.md', '# Heat | cold\n');
    putShared('.git/config', 'hidden');

    // 'old.md' and 'my topic/new.md' are moved. 'index.md' and 'mine.md' exist already, so the
    // account's own stay and the shared ones are left where they were. The hidden file is in
    // neither count.
    expect(await moveSharedWiki()).toMatchObject({ moved: 2, kept: 2 });
    // The wiki goes to the first account that takes it, and a second one gets nothing.
    expect(await other(moveSharedWiki)).toMatchObject({ moved: 0, kept: 0 });
    expect(await readWikiFile('mine.md')).toBe('Mine');
    const day = new Date().toISOString().slice(0, 10);
    const index = await readWikiFile('index.md');
    expect(index).toMatch(/^# Index\n\n- \[Old\]\(old\.md\): known\n\n## Imported\n/);
    // The only row is for the new page, as 'old.md' had its link before. The bar in the title is
    // escaped so that it doesn't split the cell, the space in the path becomes '%20', and the last
    // empty string comes from the closing line break.
    expect(index.split('\n').slice(-3)).toEqual([
      '| ------- | ------- | ------- |',
      `| [Heat \\| cold](my%20topic/new.md) | | ${day} |`,
      '',
    ]);

    // Only the account that received the wiki may clear away what was left of it; for another the
    // call changes nothing.
    await other(removeRestOfSharedWiki);
    expect(existsSync(path.join(getSharedWikiPath(), 'mine.md'))).toBe(true);
    await removeRestOfSharedWiki();
    expect(existsSync(getSharedWikiPath())).toBe(false);
  });
});

describe('what the agent writes', () => {
  const file = (page: string, content = 'Text') => ({ path: page, content });

  // Each row gives a name, the input and a part of the expected message. Backslashes separate
  // folders as slashes do: 'raw\a.md' lies in `raw`, and 'a\b.md' is the same page as 'a/b.md'. A
  // path with '..' is refused with the message for hidden paths, an absolute one as lying outside.
  test.each([
    ['nothing', { files: [] }, 'non-empty array'],
    [
      'too much',
      { files: Array.from({ length: MAX_FILES_PER_CALL + 1 }, (_, i) => file(`${i}.md`)) },
      'at most',
    ],
    ['no text', { files: [file('a.md'), { path: 'b.md' }] }, 'files[1] must contain'],
    ['a hidden folder', { files: [file('.git/a.md')] }, 'Hidden paths'],
    ['raw sources', { files: [file('raw\\a.md')] }, 'Hidden paths'],
    ['another folder', { files: [file('a/../../b.md')] }, 'Hidden paths'],
    ['an absolute path', { files: [file('/tmp/b.md')] }, 'outside the wiki directory'],
    ['no markdown', { files: [file('a.MD')] }, 'Only markdown files'],
    ['one page twice', { files: [file('a/b.md'), file('a\\b.md')] }, 'Duplicate wiki path: a/b.md'],
    ['an emptied page', { files: [file('a.md', ' \n')] }, 'files[0].content is empty'],
  ])('refuses %s', (_what, input, message) => {
    expect(() => parseWikiFileWrites(input)).toThrow(message);
  });

  test('never replaces what the user has written since the agent looked, and asks once for each change', async () => {
    put('mine.md', 'Old');
    put('gone.md', 'Old');
    const changed: string[] = [];
    const life = new AbortController();
    // The state that the agent has seen. Whatever `put` and `rmSync` do after this line is unknown
    // to it.
    const known = await KnownPages.read();
    const tool = createWikiWriteTool({ known, signal: life.signal, onChanged: (page) => changed.push(page) });
    const write = async (...files: object[]) => tool.execute({ files }, 'call');

    // Three kinds of conflict follow: a page changed, a page added, and a page deleted by the
    // user.
    put('mine.md', 'Old, and a sentence of mine');
    put('new.md', 'Mine as well');
    rmSync(library.path('wiki/gone.md'));
    // One call with both kinds of files: the three in conflict are refused, the other two are
    // saved all the same, and the error has to name both groups so that the agent knows what is
    // left to do.
    const refused = write(
      file('mine.md'),
      file('new.md'),
      file('gone.md'),
      file('topic\\other.md'),
      file('log.md'),
    );
    await expect(refused).rejects.toThrow(
      /: mine\.md, new\.md, gone\.md\. Read .* saved: topic\/other\.md, log\.md\./,
    );
    expect(readFileSync(library.path('wiki/mine.md'), 'utf8')).toBe('Old, and a sentence of mine');
    expect(existsSync(library.path('wiki/gone.md'))).toBe(false);

    // The refusal has told the agent of the change, so the next write to that page goes through.
    expect(await write(file('mine.md', 'Joined'))).toEqual({ saved: ['mine.md'] });
    // The same text once more succeeds, but doesn't count as a change.
    expect(await write(file('mine.md', 'Joined'))).toEqual({ saved: ['mine.md'] });
    // A new change by the user makes the tool refuse again, although it had let this page through
    // before.
    put('mine.md', 'Joined, and changed again');
    await expect(write(file('mine.md'))).rejects.toThrow('Not saved');
    // 'log.md' was saved without being reported, and 'mine.md' stands here once for its two equal
    // writes.
    expect(changed).toEqual(['topic/other.md', 'mine.md']);

    life.abort();
    // The page has no conflict; the ended turn alone is the reason to refuse it, and nothing may
    // reach the disk.
    await expect(write(file('late.md'))).rejects.toThrow();
    expect(existsSync(library.path('wiki/late.md'))).toBe(false);
  });
});

describe('what the agent gets', () => {
  const note = { id: 'n', title: 'Heat', lecture_date: '2026-03-02', type: 'note' } as const;
  const part = (more: Partial<NoteComponent>) =>
    ({ title: 'T', content_text: null, ...more }) as NoteComponent;
  // Stored rich text is a JSON list of blocks whose children hold the text.
  const rich = (text: string) => JSON.stringify([{ type: 'p', children: [{ text }] }]);

  test('is a note with its folder, its files and all of its texts', async () => {
    // A rich text with a separator, a text that begins like JSON but isn't, and a recording that
    // has a file and no text.
    const components = [
      part({ component_type: 'memo', content_text: rich(`Warm ${NOTE_SEPARATOR_MARKER}`) }),
      part({ component_type: 'summary', content_text: '[not stored text' }),
      part({
        component_type: 'recording',
        file: { inode: '1', file_path: '/a.wav', file_name: 'a.wav', file_size: 7, created_at: null },
      }),
    ];
    const { markdown, hasMeaningfulContent } = await buildNoteSourcePacket(note, components, [
      'Work',
      '2024',
    ]);
    expect(hasMeaningfulContent).toBe(true);
    // The separator comes out as plain words, and the text that can't be parsed is passed on as it
    // stands. The recording keeps its section with '(empty)' below the file's details.
    expect(markdown).toBe(
      [
        '# Orvo Note Source\n\n- Note ID: n\n- Title: Heat\n- Date: 2026-03-02\n- Type: note\n- Folder: Work / 2024',
        '## memo: T\n\nWarm NOTE SEPARATOR',
        '## summary: T\n\n[not stored text',
        '## recording: T\n\n- File: a.wav\n- MIME: unknown\n- Size: 7\n\n(empty)',
      ].join('\n\n'),
    );
  });

  test('is nothing where no part has a text', async () => {
    // An empty paragraph and an empty list both count as no text, even though the parts exist.
    const empty = [
      part({ component_type: 'memo', content_text: rich('') }),
      part({ component_type: 'transcript', content_text: '[]' }),
    ];
    expect(await buildNoteSourcePacket(note, empty, [])).toMatchObject({ hasMeaningfulContent: false });
  });

  test('comes in parts where it is long, without losing a letter', () => {
    // 30 lines of 5 characters and 60 emoji of 2 code units make 270 units. The odd limit matters:
    // 25 emoji fill 50 units, and a plain cut at 51 would split the next one in half.
    const text = `${'line\n'.repeat(30)}${'😀'.repeat(60)}`;
    const parts = splitPacket(text, 51);
    expect(parts.join('')).toBe(text);
    for (const piece of parts) {
      expect(piece.length).toBeLessThanOrEqual(51);
      // False for a piece that begins or ends with half an emoji.
      expect(piece.isWellFormed()).toBe(true);
    }
  });

  test('begins with a skill that Codex accepts', () => {
    const { name, files } = readWikiSkill(path.resolve('resources'));
    // The header has to open the first file, carry the same name as the skill, and have a
    // description that isn't blank.
    expect(files[0]?.content).toMatch(new RegExp(`^---\nname: ${name}\ndescription: \\S.*\n---\n`));
    const texts = files.map(({ content }) => content).join('\n');
    // Every reference file that a text mentions must be among the files, or the agent would be
    // sent to one that isn't there.
    for (const [reference] of texts.matchAll(/references\/[\w-]+\.md/g))
      expect(files.map((file) => file.path)).toContain(reference);
  });
});
