/*
 * Draws a shortcut as a button that starts recording new keys when pressed. All state lives in the
 * recorder that the caller passes in; the button only shows its draft and hands it the element
 * through `button`.
 */
import { bootstrap } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { formatShortcut } from '#shared/shortcut.ts';
import type { ShortcutRecorder } from './use-shortcut-recorder.ts';

const isMac = bootstrap.platform === 'darwin';

/** Shows the keys of a shortcut, and takes others once it is pressed. */
export function ShortcutButton({
  shortcut,
  recorder: { button, isRecording, draft, error, start },
  label,
  emptyText,
  disabled,
}: {
  shortcut: string;
  recorder: ShortcutRecorder;
  label: string;
  /** While no key is pressed yet. */
  emptyText: string;
  disabled: boolean;
}) {
  // While recording, the text follows the draft, and the stored keys don't show until recording
  // ends.
  const text = isRecording
    ? formatShortcut(draft, isMac, { doubleTap: false }) || emptyText
    : formatShortcut(shortcut, isMac);
  return (
    <Button
      ref={button}
      variant="outline"
      size="sm"
      disabled={disabled}
      aria-label={`${label}: ${text}`}
      aria-invalid={isRecording && error !== null}
      className={cn(
        'min-w-24',
        isRecording && 'ring-2 ring-ring',
        isRecording && !draft && 'text-muted-foreground',
      )}
      onClick={() => {
        // A click during recording must not start it over.
        if (!isRecording) start();
      }}
    >
      {text}
    </Button>
  );
}
