/*
 * Lays out a sidebar that can shrink to a strip of icons. `Sidebar` hands its state on in two
 * ways: as data attributes on its root, which the pieces inside answer with `group-data-…/sidebar`
 * classes alone, and through a context for what CSS can't decide. In this code `SidebarMenuButton`
 * needs the context, to know whether its tooltip may show. The pieces nest as content, group,
 * label or menu, item, button, with a sub-menu for a second level.
 */
import { Slot } from 'radix-ui';
import { type ComponentProps, createContext, useContext } from 'react';
import { cn } from './class-names.ts';
import { Tooltip, TooltipContent, TooltipTrigger } from './tooltip.tsx';

interface SidebarFrame {
  /** Collapsed: a strip of icons. */
  state: 'expanded' | 'collapsed';
  /**
   * Keeps the tooltips of menu buttons hidden even when collapsed. Unlike `state` it leaves no
   * attribute on the root, so classes can't ask for it.
   */
  isMobile: boolean;
}

/**
 * The default holds for a piece outside any `Sidebar`: it counts as expanded, and its tooltip
 * stays hidden.
 */
const Frame = createContext<SidebarFrame>({ state: 'expanded', isMobile: false });

/** How the sidebar stands, not what is in it. */
export const useSidebar = () => useContext(Frame);

/** The column that all other pieces stand in; they follow its state. */
export function Sidebar({
  state = 'expanded',
  isMobile = false,
  className,
  ...props
}: ComponentProps<'div'> & Partial<SidebarFrame>) {
  // `data-collapsible` is "icon" only when collapsed and empty otherwise. The pieces match that
  // word and the group name `sidebar` in their class strings, so renaming either here would stop
  // them from collapsing, without an error.
  return (
    <Frame value={{ state, isMobile }}>
      <div
        data-slot="sidebar"
        data-sidebar="sidebar"
        data-state={state}
        data-collapsible={state === 'collapsed' ? 'icon' : ''}
        className={cn('group/sidebar flex h-full min-h-0 w-full flex-col', className)}
        {...props}
      />
    </Frame>
  );
}

/**
 * The minimum height is that of the content, up to 12rem: content of 5rem asks for 5rem, content
 * of 30rem for 12rem and scrolls beyond that. As a strip of icons it cuts off what is too long.
 */
export function SidebarContent({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="sidebar-content"
      data-sidebar="content"
      className={cn(
        // In a low or much enlarged window the whole sidebar scrolls, else there would be no room between its ends. What is
        // lower by itself needs no more than its own height.
        'flex min-h-[calc-size(max-content,min(size,12rem))] w-full flex-1 flex-col overflow-y-auto group-data-[collapsible=icon]/sidebar:overflow-hidden',
        className,
      )}
      {...props}
    />
  );
}

export function SidebarGroup({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="sidebar-group"
      data-sidebar="group"
      className={cn('relative flex w-full min-w-0 flex-col px-2 py-1', className)}
      {...props}
    />
  );
}

/**
 * Collapsed, the label gives up its room without being unmounted: its height of 2rem (`h-8`) and
 * its top margin of -2rem (`-mt-8`) add up to nothing, so what is below slides up. Change both
 * together.
 */
export function SidebarGroupLabel({
  className,
  asChild = false,
  ...props
}: ComponentProps<'div'> & { asChild?: boolean }) {
  // `Slot.Root` draws no element of its own but passes its props to its child, so with `asChild`
  // there has to be exactly one child element.
  const Element = asChild ? Slot.Root : 'div';
  return (
    <Element
      data-slot="sidebar-group-label"
      data-sidebar="group-label"
      className={cn(
        'flex h-8 shrink-0 items-center px-2 font-medium text-muted-foreground text-xs outline-none [&>svg]:size-4 [&>svg]:shrink-0',
        'transition-[margin,opacity] duration-200 ease-linear group-data-[collapsible=icon]/sidebar:-mt-8 group-data-[collapsible=icon]/sidebar:opacity-0',
        className,
      )}
      {...props}
    />
  );
}

export function SidebarMenu({ className, ...props }: ComponentProps<'ul'>) {
  return (
    <ul
      data-slot="sidebar-menu"
      data-sidebar="menu"
      className={cn('flex w-full min-w-0 flex-col', className)}
      {...props}
    />
  );
}

export function SidebarMenuItem({ className, ...props }: ComponentProps<'li'>) {
  return (
    <li
      data-slot="sidebar-menu-item"
      data-sidebar="menu-item"
      className={cn('relative', className)}
      {...props}
    />
  );
}

/**
 * Icons get `size-4` unless their own class contains "size-", so one with `size-5` keeps it.
 * `data-[state=open]` answers to an attribute that arrives through the props, as from a Radix menu
 * trigger around the button.
 */
const MENU_BUTTON =
  "flex w-full min-w-0 items-center gap-2 rounded-md px-2 text-left text-sm outline-none hover:bg-sidebar-accent/60 focus-visible:ring-2 focus-visible:ring-ring disabled:pointer-events-none disabled:opacity-50 data-[active=true]:bg-sidebar-accent data-[state=open]:bg-sidebar-accent group-data-[collapsible=icon]/sidebar:justify-center [&>svg:not([class*='size-'])]:size-4 [&>svg]:shrink-0";
/**
 * The keys of this table and the next are the values that the props `variant` and `size` accept: a
 * new look needs only an entry.
 */
const MENU_BUTTON_VARIANTS = { default: '' };
const MENU_BUTTON_SIZES = { default: 'h-8' };

export function SidebarMenuButton({
  className,
  asChild = false,
  isActive = false,
  variant = 'default',
  size = 'default',
  tooltip,
  ...props
}: ComponentProps<'button'> & {
  asChild?: boolean;
  isActive?: boolean;
  variant?: keyof typeof MENU_BUTTON_VARIANTS;
  size?: keyof typeof MENU_BUTTON_SIZES;
  /**
   * A string becomes the tooltip's content; an object is passed on as its props and, spread last,
   * can also replace `side`, `align` or `hidden`.
   */
  tooltip?: string | ComponentProps<typeof TooltipContent>;
}) {
  const { state, isMobile } = useSidebar();
  const Element = asChild ? Slot.Root : 'button';
  // The type keeps a plain button from submitting a form around it. With `asChild` it is left out,
  // since the child may be a link, where `type` means something else.
  const button = (
    <Element
      data-slot="sidebar-menu-button"
      data-sidebar="menu-button"
      data-size={size}
      data-active={isActive}
      className={cn(MENU_BUTTON, MENU_BUTTON_VARIANTS[variant], MENU_BUTTON_SIZES[size], className)}
      {...(asChild ? {} : { type: 'button' })}
      {...props}
    />
  );
  if (!tooltip) return button;
  // The tooltip is only hidden while the labels can be read. Without this wrapper in one of the
  // states, the button would be mounted anew at each collapse and lose its focus.
  return (
    <Tooltip>
      <TooltipTrigger asChild>{button}</TooltipTrigger>
      <TooltipContent
        side="right"
        align="center"
        hidden={state !== 'collapsed' || isMobile}
        {...(typeof tooltip === 'string' ? { children: tooltip } : tooltip)}
      />
    </Tooltip>
  );
}

/**
 * Removed from the layout when collapsed, so its entries can't be reached by keyboard then either.
 */
export function SidebarMenuSub({ className, ...props }: ComponentProps<'ul'>) {
  return (
    <ul
      data-slot="sidebar-menu-sub"
      data-sidebar="menu-sub"
      className={cn(
        'mx-3.5 flex min-w-0 flex-col gap-0.5 border-l px-2 py-0.5 group-data-[collapsible=icon]/sidebar:hidden',
        className,
      )}
      {...props}
    />
  );
}

export function SidebarMenuSubItem({ className, ...props }: ComponentProps<'li'>) {
  return (
    <li
      data-slot="sidebar-menu-sub-item"
      data-sidebar="menu-sub-item"
      className={cn('relative', className)}
      {...props}
    />
  );
}
