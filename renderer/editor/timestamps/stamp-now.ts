import i18next from 'i18next';
import type { SlateEditor } from 'platejs';
import { shortcutLabel } from '#renderer/kit/keyboard-shortcut.tsx';
import { showToast } from '#renderer/kit/toast.tsx';
import { insertRecordingTimestampNow } from './recording-timestamps.ts';

export const STAMP_NOW_KEYS = 'mod+semicolon';

export function stampNowShortcutLabel(): string {
  return shortcutLabel(['cmd', ';']);
}

/** Stamps the current moment of the recording into the note, or says why that can't be done. */
export function stampTimestampNow(editor: SlateEditor): void {
  if (!insertRecordingTimestampNow(editor))
    showToast(i18next.t('timestampUnavailable', { ns: 'transcript' }));
}
