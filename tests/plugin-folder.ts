import path from 'node:path';

/** Of a plugin among the fixtures. */
export const pluginFolder = (name: string): string =>
  path.resolve(import.meta.dirname, 'fixtures/plugins', name);
