/** Lint, format and who imports whom: a part of `npm test`, and quick enough to run by itself before each commit. */
import { spawnSync } from 'node:child_process';
import { globSync } from 'node:fs';
import path from 'node:path';
import { checkLayers } from './layers.ts';

const root = path.resolve(import.meta.dirname, '..');
const biome = spawnSync(
  path.join(root, 'node_modules', '.bin', 'biome'),
  ['ci', '--colors=off', '--max-diagnostics=50'],
  { cwd: root, stdio: 'inherit' },
);
const sources = globSync('{shared,resources,platform,bridge,main,renderer,workers}/**/*.{ts,tsx}', {
  cwd: root,
});
const wrong = checkLayers(root, sources.sort());
for (const line of wrong) console.log(line);
process.exitCode = biome.status !== 0 || wrong.length > 0 ? 1 : 0;
