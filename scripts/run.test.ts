import { execFile } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';

const root = path.resolve(import.meta.dirname, '..');
const read = (file: string) => JSON.parse(readFileSync(path.join(root, file), 'utf8'));

interface LockedPackage {
  dependencies?: Record<string, string>;
  optionalDependencies?: Record<string, string>;
}

/** Without the rest, which npm 10 would install as well. */
function withNeeded(
  all: Record<string, LockedPackage>,
  place: string,
  needed: Record<string, LockedPackage> = {},
) {
  const one = all[place];
  if (!one || needed[place]) return needed;
  needed[place] = one;
  for (const name of Object.keys({ ...one.dependencies, ...one.optionalDependencies })) {
    withNeeded(all, `node_modules/${name}`, needed);
  }
  return needed;
}

/** A project with few packages that starts as Orvo does. It prints which Node.js it came to. */
function makeSmallProject(): string {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-first-start-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  const project = read('package.json');
  // `overrides` names the first; the second has a part for each system, which asks for a new Node.js.
  const dependencies = { katex: project.dependencies.katex, rolldown: project.devDependencies.rolldown };
  const lock = read('package-lock.json');
  Object.assign(project, { dependencies, devDependencies: {} });
  Object.assign(lock.packages[''], { dependencies, devDependencies: {} });
  lock.packages = withNeeded(lock.packages, '');
  writeFileSync(path.join(folder, 'package.json'), JSON.stringify(project));
  writeFileSync(path.join(folder, 'package-lock.json'), JSON.stringify(lock));
  mkdirSync(path.join(folder, 'scripts'));
  for (const file of ['run.mjs', 'system-packages.mjs']) {
    cpSync(path.join(root, 'scripts', file), path.join(folder, 'scripts', file));
  }
  writeFileSync(
    path.join(folder, 'scripts', 'test.ts'),
    "import { VERSION } from 'rolldown';\nconsole.log(process.version, VERSION);\n",
  );
  return folder;
}

// They come from the registry, which only CI may count on.
test.runIf(process.env.CI).each(['9.2.0', '10.8.2', '11.21.3'])(
  'npm %s installs the packages, and the pinned Node.js is found',
  { retry: 1, timeout: 600_000 },
  async (version) => {
    const folder = makeSmallProject();
    // What the start of these tests has told them is nothing that a user's terminal knows.
    const env = Object.fromEntries(Object.entries(process.env).filter(([name]) => !name.startsWith('npm_')));
    env.PATH = env.PATH?.split(':')
      .filter((place) => !place.includes('node_modules'))
      .join(':');
    const args = ['exec', '--yes', `--package=npm@${version}`, '--', 'npm', 'test'];
    const { stdout } = await promisify(execFile)('npm', args, { cwd: folder, env });
    const { devDependencies, optionalDependencies } = read('package.json');
    const node = optionalDependencies[`node-${process.platform}-${process.arch}`];
    expect(stdout).toContain(`v${node} ${devDependencies.rolldown}`);
  },
);
