/** Caches that may still name rows by the numbers they had before ids became texts that every device agrees on. */
const STALE_KEYS = [
  'sidebar-tree-cache-v1',
  'sidebar-transcript-ids-cache-v1',
  'sidebar-slides-ids-cache-v1',
  'sidebar-expanded-folders',
];
const STALE_PREFIXES = ['react-resizable-panels:note-', 'note-panel-layout-', 'slide-note-layout-'];

const DONE_KEY = 'row-ids-are-uuids';

export function clearUuidMigrationRendererCachesOnce(): void {
  try {
    if (localStorage.getItem(DONE_KEY) === 'true') return;
    for (const key of STALE_KEYS) localStorage.removeItem(key);
    // From the end, since a removal moves the keys behind it.
    for (let index = localStorage.length - 1; index >= 0; index--) {
      const key = localStorage.key(index);
      if (key && STALE_PREFIXES.some((prefix) => key.startsWith(prefix))) localStorage.removeItem(key);
    }
    localStorage.setItem(DONE_KEY, 'true');
  } catch {
    // Tried again at the next start.
  }
}
