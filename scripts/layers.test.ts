/*
 * Checks the import rules on made-up imports, and the drawn picture of the rooms against the
 * folders on disk. The first test hands `findWrongImports` a path and a text, so none of the files
 * in its table has to exist. The second reads the real tree, and so fails when a room comes or
 * goes without the picture following.
 */
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { findWrongImports } from './layers.ts';

test('imports go downwards, by the roads that each part of the program has', () => {
  // `fault` is null where the import is allowed; otherwise it goes into a regular expression as it
  // stands, so its dots match any character.
  const cases: [file: string, specifier: string, fault: string | null][] = [
    ['main/notes/store.ts', '#main/database/paths.ts', null],
    ['main/notes/store.ts', '#main/documents/registry.ts', 'main/app.ts hands over'],
    ['main/notes/deep/er/store.ts', '../../../database/paths.ts', "by subpath: '#main/database/paths.ts'"],
    ['main/notes/deep/store.ts', '../open.ts', null],
    ['main/notes/store.ts', '#main/app.ts', 'main/app.ts stands above main/notes'],
    ['main/app.ts', './shell/room.ts', null],
    // No floor of its own yet: all but the shell are its ground, and only the shell knows it.
    ['main/weather/room.ts', '#main/calendar/room.ts', null],
    ['main/weather/room.ts', '#main/shell/shell.ts', 'stands above'],
    ['main/calendar/room.ts', '#main/weather/room.ts', 'stands above'],
    ['main/shell/room.ts', '#main/weather/room.ts', null],
    ['main/notes/store.ts', '#renderer/kit/button.tsx', 'main/ imports only'],
    ['renderer/kit/button.tsx', '#renderer/editor/editor.tsx', 'add a line to a table'],
    ['renderer/editor/editor.tsx', '#bridge/server/server.ts', 'renderer/ imports only'],
    ['bridge/contract/notes.ts', '../../shared/notes.ts', "by subpath: '#shared/notes.ts'"],
    ['shared/notes.ts', '#tests/texts.ts', 'shared/ imports only'],
    ['shared/notes.test.ts', '#tests/texts.ts', null],
    ['workers/pdf-text.ts', '#main/notes/slides/pages.ts', null],
    ['workers/pdf-text.ts', '#renderer/kit/button.tsx', 'workers/ imports only'],
    ['main/notes/store.ts', '../../workers/pdf-text.ts', 'Across folders'],
  ];
  for (const [file, specifier, fault] of cases) {
    for (const text of [`\nimport x from '${specifier}';`, `\nawait import('${specifier}')`]) {
      const found = findWrongImports(file, text);
      if (fault === null) expect(found).toEqual([]);
      else expect(found).toEqual([expect.stringMatching(`^${file}:2 imports .*${fault}`)]);
    }
  }
});

test('the picture of the rooms shows every room, and none that has gone', () => {
  const root = path.resolve(import.meta.dirname, '..');
  const picture = readFileSync(path.join(root, 'docs/rooms.svg'), 'utf8');
  const shown = [...picture.matchAll(/class="room">([^<]+)</g)].map(([, name = '']) => name);
  // A name that both parts have stays in the list twice, so the picture must show it twice as
  // well.
  const rooms = ['main', 'renderer'].flatMap((part) =>
    readdirSync(path.join(root, part), { withFileTypes: true }).filter((entry) => entry.isDirectory()),
  );
  // What Vite copies as it is.
  const names = rooms.map(({ name }) => name).filter((name) => name !== 'public');
  // Names in the picture that end in a slash are not compared with folders.
  expect(shown.filter((name) => !name.endsWith('/')).sort()).toEqual(names.sort());
});
