/*
 * Renders an alert box with an icon, an optional title and the caller's content. It keeps no state
 * of its own: a click on the close button only calls onClose, and the banner goes when the caller
 * stops rendering it.
 */
import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';

/** Something that the user must know of the recording, over whatever the window shows. */
export function Banner({
  icon,
  tone,
  title,
  closeLabel,
  onClose,
  isCloseDisabled = false,
  children,
}: {
  icon: ReactNode;
  /**
   * Colours the icon alone; both tones have the same alert role.
   */
  tone: 'warning' | 'error';
  title?: string;
  /**
   * The accessible name of the close button, which shows only an icon; unused without onClose.
   */
  closeLabel?: string;
  /** Without it the banner stays until its cause is gone. */
  onClose?: () => void;
  /**
   * Keeps the close button in view but deaf to clicks.
   */
  isCloseDisabled?: boolean;
  children: ReactNode;
}) {
  return (
    <div
      role="alert"
      className="fade-in-0 slide-in-from-top-2 pointer-events-auto flex w-full animate-in gap-3 rounded-lg bg-popover p-3 text-popover-foreground text-sm shadow-overlay"
    >
      <span
        className={cn(
          'mt-0.5 shrink-0 [&_svg]:size-4',
          tone === 'error' ? 'text-destructive' : 'text-warning',
        )}
      >
        {icon}
      </span>
      <div className="grid min-w-0 flex-1 justify-items-start gap-1">
        {title && <p className="font-medium">{title}</p>}
        {children}
      </div>
      {onClose && (
        <Button
          variant="ghost"
          className="-mt-1 -mr-1 size-7 has-[>svg]:px-0"
          aria-label={closeLabel}
          disabled={isCloseDisabled}
          onClick={onClose}
        >
          <X aria-hidden />
        </Button>
      )}
    </div>
  );
}
