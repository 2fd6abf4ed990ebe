/*
 * Dresses the Radix context menu in the app's classes. The root, the trigger and the submenu's
 * root are passed on as they are; the parts that are drawn merge the shared styles first and the
 * caller's `className` last. Menu and submenu are drawn through a portal, so that no scrolling or
 * clipping element around the trigger cuts them off.
 */
import { ChevronRight } from 'lucide-react';
import { ContextMenu as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './class-names.ts';
import { FLOATING_SURFACE, MENU_ITEM, MENU_ITEM_DESTRUCTIVE } from './overlay-styles.ts';

export const ContextMenu = Primitive.Root;
export const ContextMenuTrigger = Primitive.Trigger;
export const ContextMenuSub = Primitive.Sub;

/**
 * Shared by menu and submenu. Radix sets the height variable to the room that is left in the
 * window, and a longer menu scrolls.
 */
const CONTENT =
  'z-50 max-h-(--radix-context-menu-content-available-height) min-w-40 overflow-y-auto p-1 data-[state=open]:fade-in-0 data-[state=open]:zoom-in-95 data-[state=open]:animate-in';

export function ContextMenuContent({ className, ...props }: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Content className={cn(CONTENT, FLOATING_SURFACE, className)} {...props} />
    </Primitive.Portal>
  );
}

export function ContextMenuItem({
  className,
  variant = 'default',
  ...props
}: ComponentProps<typeof Primitive.Item> & { variant?: 'default' | 'destructive' }) {
  return (
    <Primitive.Item
      className={cn(MENU_ITEM, variant === 'destructive' && MENU_ITEM_DESTRUCTIVE, className)}
      {...props}
    />
  );
}

/**
 * The negative margin takes back the `p-1` of the content, so the line runs from edge to edge.
 */
export function ContextMenuSeparator({ className, ...props }: ComponentProps<typeof Primitive.Separator>) {
  return <Primitive.Separator className={cn('-mx-1 my-1 h-px bg-border', className)} {...props} />;
}

/**
 * The row stays marked while its submenu is open, even when the focus has moved into it.
 */
export function ContextMenuSubTrigger({
  className,
  inset,
  children,
  ...props
}: ComponentProps<typeof Primitive.SubTrigger> & { inset?: boolean }) {
  return (
    <Primitive.SubTrigger
      data-slot="context-menu-sub-trigger"
      className={cn(MENU_ITEM, 'data-[state=open]:bg-accent', inset && 'pl-8', className)}
      {...props}
    >
      {children}
      <ChevronRight className="ml-auto size-4" aria-hidden />
    </Primitive.SubTrigger>
  );
}

export function ContextMenuSubContent({ className, ...props }: ComponentProps<typeof Primitive.SubContent>) {
  return (
    <Primitive.Portal>
      <Primitive.SubContent className={cn(CONTENT, FLOATING_SURFACE, className)} {...props} />
    </Primitive.Portal>
  );
}
