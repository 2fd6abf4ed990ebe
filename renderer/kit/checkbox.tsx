/*
 * Dresses the Radix checkbox in the app's classes. Radix writes its state on the element as
 * `data-state`, which the colours follow, and draws the tick inside only while the box isn't
 * unchecked.
 */
import { Check } from 'lucide-react';
import { Checkbox as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './class-names.ts';

export function Checkbox({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  // `className` is merged last and so wins over these classes; the other props replace whatever is
  // set before them.
  return (
    <Primitive.Root
      data-slot="checkbox"
      className={cn(
        'size-4 shrink-0 rounded-sm border border-input outline-none transition-shadow',
        'focus-visible:border-ring focus-visible:ring-[3px] focus-visible:ring-ring/50',
        'disabled:cursor-not-allowed disabled:opacity-50',
        'aria-invalid:border-destructive aria-invalid:ring-destructive/30',
        'data-[state=checked]:border-primary data-[state=checked]:bg-primary data-[state=checked]:text-primary-foreground',
        className,
      )}
      {...props}
    >
      <Primitive.Indicator className="grid place-content-center">
        <Check className="size-3.5" aria-hidden />
      </Primitive.Indicator>
    </Primitive.Root>
  );
}
