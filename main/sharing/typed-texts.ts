import type { App } from '#main/foundation/app.ts';
import { CodedError } from '#shared/coded-error.ts';

/**
 * Whatever sends a note to others has the windows say first what was typed last. While one can't, nothing is sent: what
 * was deleted there would go out.
 */
export async function saveTypedTexts({ flushPendingSaves }: Pick<App, 'flushPendingSaves'>): Promise<void> {
  const unsaved = await flushPendingSaves();
  if (unsaved.length > 0) throw new CodedError('unsaved_text');
}
