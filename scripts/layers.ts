import { readFileSync } from 'node:fs';
import path from 'node:path';

/**
 * Who may import whom. Inside `main` and `renderer` rooms stand on floors, lowest first: each imports those before it in
 * its list. A room that isn't listed stands below the last one and above all others, and only the last one knows it.
 */
const FLOORS: Record<string, readonly string[]> = {
  main: [
    'foundation',
    'database',
    'telemetry',
    'accounts',
    'notes',
    'documents',
    'audio',
    'models',
    'speech',
    'note-ai',
    'transcription',
    'sync',
    'teamspaces',
    'transfers',
    'chat',
    'study',
    'extensions',
    'sharing',
    'automations',
    'wiki',
    'calendar',
    'shell',
  ],
  renderer: [
    'kit',
    'foundation',
    'notes',
    'accounts',
    'documents',
    'models',
    'sharing',
    'extensions',
    'editor',
    'recording',
    'updates',
    'transcript',
    'summary',
    'notetaker',
    'pdf-viewer',
    'slides',
    'chat',
    'study',
    'automations',
    'wiki',
    'floating',
    'sidebar',
    'home',
    'search',
    'note-page',
    'settings',
    'onboarding',
    'shell',
  ],
};

/** Where a room gets what a higher one has. */
const WAY_UP: Record<string, string> = {
  main: 'Take it as an argument of the record in room.ts, which main/app.ts hands over, listen to an event, or build it here',
  renderer:
    'Let the higher room add a line to a table of this one (screens, panels, entries), or build what both need in the lower one',
};

/** What each part of the program may import beside itself; files of tests may more. */
const ROADS: Record<string, readonly string[]> = {
  shared: [],
  resources: ['shared'],
  platform: ['shared'],
  'bridge/contract': ['shared'],
  'bridge/client': ['bridge/contract', 'shared'],
  'bridge/server': ['bridge/contract', 'shared', 'platform'],
  main: ['bridge/contract', 'bridge/server', 'platform', 'resources', 'shared'],
  renderer: ['bridge/contract', 'bridge/client', 'resources', 'shared'],
  workers: ['main', 'platform', 'shared'],
};

const IMPORT = /(?:\bfrom|\bimport|\bimport\()\s*'((?:#|\.{1,2}\/)[^']+)'/g;
const isTest = (file: string) => /(\.test\.tsx?$)|(\/test-[^/]+$)|(\/fixtures\/)/.test(file);

/** What is wrong with the imports of a file, a line each; `file` is a path from the project's folder. */
export function findWrongImports(file: string, text: string): string[] {
  const part = partOf(file);
  if (!part) return [];
  return [...text.matchAll(IMPORT)].flatMap((match) => {
    const [, specifier = ''] = match;
    const isRelative = specifier.startsWith('.');
    const target = isRelative ? path.posix.join(path.posix.dirname(file), specifier) : specifier.slice(1);
    const fault = faultOf(file, part, target, isRelative);
    if (!fault) return [];
    const line = text.slice(0, match.index).split('\n').length;
    return [`${file}:${line} imports ${target}. ${fault}.`];
  });
}

function faultOf(file: string, part: string, target: string, isRelative: boolean): string | null {
  const to = partOf(target);
  if (to !== part) {
    if (isRelative) return `Across folders of the project import by subpath: '#${target}'`;
    if (isTest(file) || (to && ROADS[part]?.includes(to))) return null;
    return `${part}/ imports only ${['itself', ...(ROADS[part] ?? [])].join(', ')}`;
  }
  const floors = FLOORS[part];
  const [from, other] = [roomOf(file), roomOf(target)];
  // Files beside the rooms put them together.
  if (!floors || from === other || !from) return null;
  if (isRelative) return `Rooms import each other by subpath: '#${target}'`;
  if (heightOf(floors, other) < heightOf(floors, from)) return null;
  return `${part}/${other || path.posix.basename(target)} stands above ${part}/${from} (scripts/layers.ts). ${WAY_UP[part]}`;
}

const partOf = (file: string) => Object.keys(ROADS).find((part) => file.startsWith(`${part}/`));

/** Empty for files beside the rooms. */
const roomOf = (file: string) => {
  const [, room = '', ...rest] = file.split('/');
  return rest.length > 0 ? room : '';
};

/** Files beside the rooms stand on top. */
function heightOf(floors: readonly string[], room: string): number {
  if (room === '') return floors.length;
  const floor = floors.indexOf(room);
  return floor < 0 ? floors.length - 1.5 : floor;
}

export function checkLayers(root: string, files: readonly string[]): string[] {
  return files.flatMap((file) => findWrongImports(file, readFileSync(path.join(root, file), 'utf8')));
}
