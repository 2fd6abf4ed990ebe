/*
 * Draws a plugin's icon and falls back to a puzzle piece when there is none or it fails to load.
 */
import { Puzzle } from 'lucide-react';
import { useState } from 'react';
import { cn } from '#renderer/kit/class-names.ts';

/** A plugin's picture, or a piece of a puzzle in its place. */
export function MarketplaceIcon({ icon, className }: { icon?: string | undefined; className?: string }) {
  // Holds the address that failed rather than a flag, so a different icon passed later is tried
  // afresh.
  const [brokenIcon, setBrokenIcon] = useState<string>();
  if (!icon || icon === brokenIcon) {
    return (
      <span
        className={cn(
          'grid shrink-0 place-items-center rounded-lg bg-muted text-muted-foreground',
          className,
        )}
      >
        <Puzzle className="size-1/2" strokeWidth={1.5} aria-hidden />
      </span>
    );
  }
  return (
    <img
      src={icon}
      alt=""
      className={cn('shrink-0 rounded-lg object-cover', className)}
      onError={() => setBrokenIcon(icon)}
    />
  );
}
