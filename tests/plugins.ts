import { DatabaseSync } from 'node:sqlite';
import { databasePathsIn } from '#main/database/paths.ts';
import { soon, type TestedProgram } from './with-program.ts';

/**
 * Plugins' windows are closed to everybody, tests included. The fixtures do what stands in their storage, and leave there what
 * came of it.
 */

/** Through the real operation; the dialog answers by itself. */
export async function installPlugin({ session, page }: TestedProgram, file: string): Promise<void> {
  session.chooseFiles(file);
  await page.evaluate(() => window.api.plugins.install());
}

function withDatabase<T>({ userData }: TestedProgram, work: (database: DatabaseSync) => T): T {
  using database = new DatabaseSync(databasePathsIn(userData).dbPath);
  database.exec('PRAGMA busy_timeout = 5000');
  return work(database);
}

export function writeStorage(program: TestedProgram, pluginId: string, key: string, value: unknown): void {
  withDatabase(program, (database) =>
    database
      .prepare('INSERT OR REPLACE INTO plugin_storage (plugin_id, key, value_json) VALUES (?, ?, ?)')
      .run(pluginId, key, JSON.stringify(value)),
  );
}

// biome-ignore lint/suspicious/noExplicitAny: whatever the plugin has stored.
export function readStorage(program: TestedProgram, pluginId: string, key: string): any {
  const row = withDatabase(program, (database) =>
    database
      .prepare('SELECT value_json FROM plugin_storage WHERE plugin_id = ? AND key = ?')
      .get(pluginId, key),
  );
  return row && JSON.parse(String(row.value_json));
}

let tasks = 0;

/** Runs a function in the page of the fixture "complete". It sees `orvo` and nothing of the test. */
export async function inPlugin<T>(program: TestedProgram, code: string): Promise<T> {
  const id = ++tasks + Date.now();
  writeStorage(program, 'com.example.complete', 'task', { id, code });
  const answer = await soon(() => {
    const stored = readStorage(program, 'com.example.complete', 'answer');
    if (stored?.id !== id) throw new Error('The plugin has not answered yet');
    return stored;
  });
  if (answer.error) throw new Error(answer.error);
  return answer.value;
}
