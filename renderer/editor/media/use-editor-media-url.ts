import { safeMediaAddress } from '../safe-address.ts';

/**
 * The address from which a picture of a note can be loaded; absent while it isn't known. Pictures kept in the
 * account's own storage ("orvo-file:///…") have none yet: nothing here can read that storage.
 */
export function useEditorMediaUrl(stored: unknown): string | undefined {
  return safeMediaAddress(stored);
}
