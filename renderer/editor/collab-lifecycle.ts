import type { CollabBinding } from './collab-binding.ts';

interface CollabDocLifecycle {
  refs: number;
  binding: CollabBinding;
  initialization: Promise<void>;
  destroyTimer?: ReturnType<typeof setTimeout>;
}

const lifecycles = new WeakMap<object, CollabDocLifecycle>();

/**
 * Keeps the connection of an editor while any view of it lives. Views go and come back at once when the screen is
 * rearranged, so the connection ends only after the last one has stayed away.
 */
export function acquireCollabDocLifecycle(
  editor: object,
  createBinding: () => CollabBinding,
  editorId: string,
): CollabDocLifecycle {
  const existing = lifecycles.get(editor);
  if (existing) {
    existing.refs++;
    clearTimeout(existing.destroyTimer);
    existing.destroyTimer = undefined;
    return existing;
  }
  const binding = createBinding();
  const initialization = binding.initialize().catch((error: unknown) => {
    if (error instanceof Error && error.message === 'already connected') return;
    console.error(`[NoteEditor] Could not connect ${editorId}:`, error);
    throw error;
  });
  const lifecycle: CollabDocLifecycle = { refs: 1, binding, initialization };
  lifecycles.set(editor, lifecycle);
  return lifecycle;
}

export function releaseCollabDocLifecycle(editor: object, lifecycle: CollabDocLifecycle): void {
  lifecycle.refs--;
  if (lifecycle.refs > 0 || lifecycle.destroyTimer !== undefined) return;
  lifecycle.destroyTimer = setTimeout(() => {
    if (lifecycle.refs > 0) return;
    lifecycle.binding.destroy();
    lifecycles.delete(editor);
  }, 0);
}
