/*
 * Holds the classes for the looks and sizes of buttons, and a `Button` that wears them.
 * `buttonVariants` is exported separately for elements that aren't a `Button` but should look like
 * one, such as the actions of a dialog or the days of a calendar. A change to the table reaches
 * those too.
 */
import { cva, type VariantProps } from 'class-variance-authority';
import { Slot } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './class-names.ts';

/** The one look of everything that is drawn as a button. */
export const buttonVariants = cva(
  [
    'inline-flex shrink-0 items-center justify-center gap-2 whitespace-nowrap rounded-md font-medium text-sm',
    'outline-none transition-[color,background-color,border-color,box-shadow,scale] disabled:pointer-events-none',
    'focus-visible:ring-2 focus-visible:ring-ring',
    "[&_svg:not([class*='size-'])]:size-4 [&_svg]:pointer-events-none [&_svg]:shrink-0",
    'aria-invalid:border-destructive aria-invalid:ring-2 aria-invalid:ring-destructive/30',
  ],
  {
    variants: {
      variant: {
        default:
          'bg-primary text-primary-foreground hover:scale-[1.02] hover:bg-primary/80 active:scale-[0.98] disabled:text-primary-foreground/50',
        destructive:
          'bg-destructive text-destructive-foreground hover:bg-destructive/90 disabled:text-destructive-foreground/50 dark:bg-destructive/60 dark:hover:bg-destructive/90',
        outline:
          'border bg-background text-foreground hover:bg-accent hover:text-accent-foreground disabled:text-foreground/50 dark:border-input dark:bg-input/15 dark:hover:bg-input/25',
        secondary:
          'bg-secondary text-secondary-foreground hover:bg-foreground/15 disabled:text-secondary-foreground/50',
        ghost:
          'hover:bg-foreground/5 hover:text-muted-foreground disabled:text-foreground/50 data-[state=open]:bg-foreground/10 data-[state=open]:text-muted-foreground',
        link: 'text-primary underline-offset-4 hover:underline disabled:opacity-50',
      },
      size: {
        default: 'h-9 px-4 has-[>svg]:px-3',
        sm: 'h-8 gap-1.5 px-3 has-[>svg]:px-2.5',
        lg: 'h-10 px-6 has-[>svg]:px-4',
        icon: 'size-9',
        'icon-sm': 'size-8',
        'icon-lg': 'size-10',
      },
    },
    defaultVariants: { variant: 'default', size: 'default' },
  },
);

/**
 * Follows from the table, so a new variant or size is accepted without a change here. A field left
 * out gives the default; null gives none of that group's classes.
 */
export type ButtonLook = VariantProps<typeof buttonVariants>;

/**
 * `type` defaults to 'button' because HTML's own default is 'submit', which would send a form
 * around it.
 */
export function Button({
  className,
  variant,
  size,
  asChild = false,
  type = 'button',
  ...props
}: ComponentProps<'button'> & ButtonLook & { asChild?: boolean }) {
  // `Slot.Root` hands the props to its child, so `asChild` needs exactly one element inside.
  // `type` is held back in that case, as the child may be a link, where it means something else.
  const Element = asChild ? Slot.Root : 'button';
  return (
    <Element
      data-slot="button"
      className={cn(buttonVariants({ variant, size }), className)}
      {...(asChild ? {} : { type })}
      {...props}
    />
  );
}
