/*
 * Dresses the Radix dropdown menu in the app's classes, with the caller's `className` merged last
 * in each part that is drawn. Beyond the looks, `DropdownMenuContent` decides whether the focus
 * goes back to the trigger when the menu closes. Checkbox and radio rows leave the same room at
 * the left for their mark, and `inset` gives other rows that room, so that their texts line up.
 */
import { Check, ChevronRight } from 'lucide-react';
import { DropdownMenu as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './class-names.ts';
import { lastInputWasPointer } from './last-input.ts';
import { FLOATING_SURFACE, MENU_ITEM, MENU_ITEM_DESTRUCTIVE, SLIDE_FROM_ANCHOR } from './overlay-styles.ts';
import { isFocusFree, returnToText } from './return-focus.ts';

export const DropdownMenu = Primitive.Root;
export const DropdownMenuTrigger = Primitive.Trigger;
/**
 * Holds the chosen value: a `DropdownMenuRadioItem` shows its dot when its own `value` equals it.
 */
export const DropdownMenuRadioGroup = Primitive.RadioGroup;
export const DropdownMenuSub = Primitive.Sub;

/**
 * `onCloseAutoFocus` is taken out of the props because they are spread last: left in there, the
 * caller's handler would replace the one below instead of running within it. Without
 * `scaleOnClose` the menu still fades, but this class no longer shrinks it.
 */
export function DropdownMenuContent({
  className,
  sideOffset = 4,
  scaleOnClose = true,
  onCloseAutoFocus,
  ...props
}: ComponentProps<typeof Primitive.Content> & { scaleOnClose?: boolean }) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="dropdown-menu-content"
        sideOffset={sideOffset}
        className={cn(
          'z-50 max-h-(--radix-dropdown-menu-content-available-height) min-w-32 origin-(--radix-dropdown-menu-content-transform-origin) overflow-y-auto overflow-x-hidden p-1',
          FLOATING_SURFACE,
          SLIDE_FROM_ANCHOR,
          'data-[state=open]:fade-in-0 data-[state=open]:zoom-in-95 data-[state=closed]:fade-out-0 data-[state=closed]:animate-out data-[state=open]:animate-in',
          scaleOnClose && 'data-[state=closed]:zoom-out-95',
          className,
        )}
        onCloseAutoFocus={(event) => {
          // The caller goes first and `returnToText` second; the check for free focus comes after
          // both, so that it sees where they have put it.
          onCloseAutoFocus?.(event);
          returnToText(event);
          // Radix would now focus the trigger. That is prevented after a pointer, and when the
          // focus already has a place.
          if (lastInputWasPointer() || !isFocusFree()) event.preventDefault();
        }}
        {...props}
      />
    </Primitive.Portal>
  );
}

export function DropdownMenuItem({
  className,
  variant = 'default',
  inset,
  ...props
}: ComponentProps<typeof Primitive.Item> & { variant?: 'default' | 'destructive'; inset?: boolean }) {
  return (
    <Primitive.Item
      data-slot="dropdown-menu-item"
      className={cn(
        MENU_ITEM,
        inset && 'pl-8',
        variant === 'destructive' && MENU_ITEM_DESTRUCTIVE,
        className,
      )}
      {...props}
    />
  );
}

export function DropdownMenuCheckboxItem({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.CheckboxItem>) {
  // The tick is drawn only while the item is checked. It is placed absolutely, so the text doesn't
  // move when it comes or goes: it starts at 0.5rem, is 1rem wide and ends at 1.5rem, within the
  // 2rem of `pl-8`.
  return (
    <Primitive.CheckboxItem
      data-slot="dropdown-menu-checkbox-item"
      className={cn(MENU_ITEM, 'pl-8', className)}
      {...props}
    >
      <Primitive.ItemIndicator className="absolute left-2">
        <Check className="size-4" aria-hidden />
      </Primitive.ItemIndicator>
      {children}
    </Primitive.CheckboxItem>
  );
}

export function DropdownMenuRadioItem({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.RadioItem>) {
  // The dot is half as wide as the tick of a checkbox item and starts at 0.75rem instead of
  // 0.5rem, so both have their middle at 1rem.
  return (
    <Primitive.RadioItem
      data-slot="dropdown-menu-radio-item"
      className={cn(MENU_ITEM, 'pl-8', className)}
      {...props}
    >
      <Primitive.ItemIndicator className="absolute left-3">
        <span className="block size-2 rounded-full bg-current" />
      </Primitive.ItemIndicator>
      {children}
    </Primitive.RadioItem>
  );
}

/**
 * Not an item: the arrow keys pass over it and it can't be chosen.
 */
export function DropdownMenuLabel({
  className,
  inset,
  ...props
}: ComponentProps<typeof Primitive.Label> & { inset?: boolean }) {
  return (
    <Primitive.Label
      data-slot="dropdown-menu-label"
      className={cn('px-2 py-1.5 font-medium text-muted-foreground text-xs', inset && 'pl-8', className)}
      {...props}
    />
  );
}

export function DropdownMenuSeparator({ className, ...props }: ComponentProps<typeof Primitive.Separator>) {
  return <Primitive.Separator className={cn('-mx-1 my-1 h-px bg-border', className)} {...props} />;
}

/**
 * The open state keeps the row marked while the focus is in its submenu.
 */
export function DropdownMenuSubTrigger({
  className,
  inset,
  children,
  ...props
}: ComponentProps<typeof Primitive.SubTrigger> & { inset?: boolean }) {
  return (
    <Primitive.SubTrigger
      data-slot="dropdown-menu-sub-trigger"
      className={cn(MENU_ITEM, 'data-[state=open]:bg-accent', inset && 'pl-8', className)}
      {...props}
    >
      {children}
      <ChevronRight className="ml-auto size-4" aria-hidden />
    </Primitive.SubTrigger>
  );
}

/**
 * Needs its own portal, as the menu around it scrolls and would cut it off. Focus on closing is
 * left to Radix here; only the outer menu has a handler.
 */
export function DropdownMenuSubContent({ className, ...props }: ComponentProps<typeof Primitive.SubContent>) {
  return (
    <Primitive.Portal>
      <Primitive.SubContent
        className={cn(
          'z-50 max-h-(--radix-dropdown-menu-content-available-height) min-w-32 overflow-y-auto p-1',
          FLOATING_SURFACE,
          SLIDE_FROM_ANCHOR,
          'data-[state=open]:fade-in-0 data-[state=open]:zoom-in-95 data-[state=open]:animate-in',
          className,
        )}
        {...props}
      />
    </Primitive.Portal>
  );
}
