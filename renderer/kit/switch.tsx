/*
 * Draws an on/off switch in two sizes on Radix's primitive. Radix holds the state and writes it as
 * `data-state` on track and thumb, which colours the one and moves the other; the remaining props
 * go to the track.
 */
import { Switch as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './class-names.ts';

export function Switch({
  className,
  size = 'default',
  ...props
}: ComponentProps<typeof Primitive.Root> & { size?: 'default' | 'compact' }) {
  // The thumb's travel has to fit the track. With a 4px unit, compact is 28 wide, less 4 of
  // padding and 12 of thumb: 12, or `translate-x-3`. Default: 36 − 4 − 16 = 16.
  const compact = size === 'compact';
  return (
    <Primitive.Root
      className={cn(
        'inline-flex shrink-0 items-center rounded-full p-0.5 outline-none transition-colors',
        'focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-offset-2 focus-visible:ring-offset-background',
        'disabled:cursor-not-allowed disabled:opacity-50 data-[state=checked]:bg-switch data-[state=unchecked]:bg-input',
        compact ? 'h-4 w-7' : 'h-5 w-9',
        className,
      )}
      {...props}
    >
      <Primitive.Thumb
        className={cn(
          'pointer-events-none block rounded-full bg-white shadow-sm transition-transform',
          compact ? 'size-3 data-[state=checked]:translate-x-3' : 'size-4 data-[state=checked]:translate-x-4',
        )}
      />
    </Primitive.Root>
  );
}
