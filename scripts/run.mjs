/**
 * Stands behind `npm start`, `npm test` and the scripts of `npm run`. Works with any Node.js from 18 on and without any
 * package: it installs what is missing and then goes on under the Node.js that the project pins.
 */
import { spawn, spawnSync } from 'node:child_process';
import { existsSync, readFileSync, realpathSync, statSync, symlinkSync } from 'node:fs';
import module from 'node:module';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { installSystemPackages, programPackages, testPackages } from './system-packages.mjs';

const root = path.resolve(path.dirname(fileURLToPath(import.meta.url)), '..');
const nodePackage = `node-${process.platform}-${process.arch}`;
const pinnedNode = path.join(root, 'node_modules', nodePackage, 'bin', 'node');

const nodeOptions = ['--disable-warning=ExperimentalWarning'];
const compileCache = path.join(root, 'node_modules', '.cache', 'orvo');

const commands = {
  start: 'scripts/start.ts',
  test: 'scripts/test.ts',
  bench: 'scripts/bench.ts',
  cloud: 'scripts/cloud.ts',
};

function fail(message) {
  console.error(`\n${message}\n`);
  process.exit(1);
}

function readJson(file) {
  try {
    return JSON.parse(readFileSync(path.join(root, file), 'utf8'));
  } catch {
    return null;
  }
}

function timeOf(file) {
  return statSync(path.join(root, file), { throwIfNoEntry: false })?.mtimeMs ?? 0;
}

/** npm keeps a record of what it installed; it is compared with the lock file, so nothing is stamped by us. */
function npmPackagesAreInstalled() {
  if (existsSync(pinnedNode) && timeOf('package-lock.json') < timeOf('node_modules/.package-lock.json'))
    return true;
  const wanted = readJson('package-lock.json')?.packages ?? {};
  const installed = readJson('node_modules/.package-lock.json')?.packages;
  if (!installed || !existsSync(pinnedNode)) return false;
  return Object.entries(wanted).every(([folder, { version, optional }]) => {
    if (folder === '') return true;
    // Optional packages are built for one system each; those of the others are rightly absent.
    return installed[folder] ? installed[folder].version === version : Boolean(optional);
  });
}

function installNpmPackages() {
  const nodeVersion = readJson('package.json')?.optionalDependencies[nodePackage];
  if (!nodeVersion) fail(`Orvo runs on Linux (x64, arm64); this is ${process.platform} on ${process.arch}.`);
  console.log('Installing npm packages …');
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';
  const { stdout, error } = spawnSync(npm, ['--version'], { encoding: 'utf8' });
  if (error) fail(`npm can't be started: ${error.message}`);
  // No package of ours needs its install script, and npm 12 wouldn't run it anyway.
  const flags = [
    '--include=dev',
    '--include=optional',
    '--ignore-scripts',
    '--no-audit',
    '--no-fund',
    '--loglevel=error',
  ];
  const isOld = Number.parseInt(stdout, 10) < 10 || isOldNode();
  const newer = [`--package=${nodePackage}@${nodeVersion}`, '--package=npm@11'];
  const start = isOld ? ['exec', '--yes', '--loglevel=error', ...newer, '--', 'npm'] : [];
  // `npm ci` empties node_modules first, which would pull the ground from under a running Orvo. Without npm's record an
  // earlier try was cut short: nothing runs from there, and only emptying it helps.
  const isComplete = existsSync(path.join(root, 'node_modules', '.package-lock.json'));
  const how = isComplete ? ['install', '--no-save'] : ['ci'];
  const { status } = spawnSync(npm, [...start, ...how, ...flags], { cwd: root, stdio: 'inherit' });
  // Some versions of npm call it a success when they lost the network half-way.
  if (status === 0 && existsSync(pinnedNode)) return;
  const advice = isOld
    ? ' If it names no cause, install Node.js 22 or newer with the npm that it brings.'
    : '';
  fail(`npm could not install the packages; its own message stands above.${advice}`);
}

/**
 * npm leaves out what was built for this system when the package wants a newer Node.js than npm runs on. (Before version 10,
 * Debian's for one, it can't even read package.json.) A newer npm under the pinned Node.js does the work then.
 */
function isOldNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  return major < 20 || major === 21 || (major === 20 && minor < 19) || (major === 22 && minor < 12);
}

/**
 * Both packages of Node.js bring the command `node`, and npm up to 10 leaves it out then. With it `npm start` runs in the
 * pinned Node.js from the start.
 */
function linkPinnedNode() {
  const command = path.join(root, 'node_modules', '.bin', 'node');
  if (existsSync(command)) return;
  try {
    symlinkSync(path.relative(path.dirname(command), pinnedNode), command);
  } catch {
    // A second process does as well.
  }
}

function provideSystemPackages(isForTests) {
  // Tests look at all that Orvo can do.
  const all = [...programPackages, ...testPackages].map((one) => ({ ...one, isNeeded: true }));
  const lack = installSystemPackages(isForTests ? all : programPackages);
  if (lack) fail(lack);
}

const [name = '', ...rest] = process.argv.slice(2);
if (name === 'packages') {
  // For who runs the tests as somebody else, who may not install them.
  provideSystemPackages(true);
  process.exit();
}
const script = commands[name];
if (!script) fail('Usage: npm start | npm test | npm run bench | npm run cloud');
if (Number(process.versions.node.split('.')[0]) < 18) fail('Please use Node.js 18 or newer.');

if (!npmPackagesAreInstalled()) installNpmPackages();
linkPinnedNode();
provideSystemPackages(name !== 'start' && name !== 'cloud');

// The journeys start programs that ask for `node`; they shall find the pinned one.
process.env.PATH = `${path.dirname(pinnedNode)}${path.delimiter}${process.env.PATH}`;

if (name === 'start' && realpathSync(pinnedNode) === process.execPath) await startHere();
else startInPinnedNode();

/**
 * npm finds the pinned Node.js by itself once it is installed: a second process would only take its time. What it has to be
 * told at its start stands in package.json: it would keep up to 128 MB for what is young, which a long recording fills.
 */
async function startHere() {
  const { emitWarning } = process;
  process.emitWarning = (warning, ...details) => {
    if (details[0] !== 'ExperimentalWarning') emitWarning.call(process, warning, ...details);
  };
  // Orvo starts itself anew by them.
  process.execArgv.push(...nodeOptions);
  process.argv.splice(1, 2, path.join(root, script));
  // Without it every start loads a compiler for the first TypeScript file.
  module.enableCompileCache(compileCache);
  await import(path.join(root, script));
}

function startInPinnedNode() {
  const child = spawn(pinnedNode, [...process.execArgv, ...nodeOptions, path.join(root, script), ...rest], {
    stdio: 'inherit',
    env: { ...process.env, ...(name === 'start' && { NODE_COMPILE_CACHE: compileCache }) },
  });
  // Ctrl+C reaches the child by itself; this process only has to outlive it.
  process.on('SIGINT', () => {});
  for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal));
  child.on('error', (error) => fail(`Node.js can't be started: ${error.message}`));
  child.on('exit', (code, signal) => process.exit(signal ? 1 : (code ?? 1)));
}
