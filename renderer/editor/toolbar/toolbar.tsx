/*
 * Supplies the parts that toolbars are built from: a button with an optional tooltip, and a group
 * that lines buttons up. The exported button is a plain one wrapped by a function that takes the
 * tooltip settings out of the props and passes the rest on. Whether it becomes a simple button or
 * a switch depends on its pressed value alone.
 */
import { ChevronDown } from 'lucide-react';
import { Toolbar as ToolbarPrimitive } from 'radix-ui';
import { type ComponentProps, type ComponentType, type ReactNode, useEffect, useState } from 'react';
import { cn } from '#renderer/kit/class-names.ts';
import {
  TooltipContent as KitTooltipContent,
  Tooltip,
  TooltipProvider,
  TooltipTrigger,
} from '#renderer/kit/tooltip.tsx';

interface TooltipSettings {
  tooltip?: ReactNode;
  tooltipProps?: ComponentProps<typeof Tooltip>;
  tooltipTriggerProps?: ComponentProps<typeof TooltipTrigger>;
  tooltipContentProps?: ComponentProps<typeof KitTooltipContent>;
}

/** Small text on the primary colour, a little off its button. */
export function TooltipContent({
  className,
  sideOffset = 4,
  ...props
}: ComponentProps<typeof KitTooltipContent>) {
  return (
    <KitTooltipContent
      {...props}
      className={cn('bg-primary text-primary-foreground [&_svg]:fill-primary', className)}
      sideOffset={sideOffset}
    />
  );
}

/** Gives a view a `tooltip` property. */
export function withTooltip<Props extends object>(View: ComponentType<Props>) {
  return function ViewWithTooltip({
    tooltip,
    tooltipProps,
    tooltipTriggerProps,
    tooltipContentProps,
    ...props
  }: Props & TooltipSettings) {
    // False in the first render only. The effect then sets it, and a second render adds the
    // tooltip.
    const [isDrawn, setIsDrawn] = useState(false);
    // A tooltip costs more than its button, and a toolbar should be there at once.
    useEffect(() => setIsDrawn(true), []);
    // TypeScript cannot see that taking the tooltip settings away leaves exactly the view's own
    // props, hence the cast.
    const view = <View {...(props as unknown as Props)} />;
    // Once the tooltip is added, the view sits deeper in the tree and React mounts it anew. State
    // held inside the view before that is lost, so keep it in the parent.
    if (!tooltip || !isDrawn) return view;
    return (
      <TooltipProvider delayDuration={400}>
        <Tooltip {...tooltipProps}>
          <TooltipTrigger asChild {...tooltipTriggerProps}>
            {view}
          </TooltipTrigger>
          <TooltipContent {...tooltipContentProps}>{tooltip}</TooltipContent>
        </Tooltip>
      </TooltipProvider>
    );
  };
}

const BUTTON_CLASSES =
  'inline-flex h-7 min-w-7 items-center justify-center gap-1 rounded-md px-1.5 text-sm whitespace-nowrap text-foreground outline-none select-none hover:bg-accent hover:text-accent-foreground focus-visible:ring-2 focus-visible:ring-ring disabled:pointer-events-none disabled:opacity-50 aria-checked:bg-accent aria-checked:text-accent-foreground [&_svg]:size-4 [&_svg]:shrink-0';

interface ToolbarButtonProps extends ComponentProps<'button'> {
  /** Given a value, the button is one that switches on and off. */
  pressed?: boolean;
  /**
   * Adds an arrow at the right; opening a menu is left to whoever wraps the button.
   */
  isDropdown?: boolean;
}

function PlainToolbarButton({ pressed, isDropdown, children, className, ...props }: ToolbarButtonProps) {
  const content = isDropdown ? (
    <>
      <span className="flex flex-1 items-center gap-2">{children}</span>
      <ChevronDown aria-hidden className="size-3.5! text-muted-foreground" />
    </>
  ) : (
    children
  );
  // Tests the type and not the truth of the value: false is a switch that is off, while undefined
  // means no switch at all.
  if (typeof pressed !== 'boolean') {
    return (
      <ToolbarPrimitive.Button type="button" {...props} className={cn(BUTTON_CLASSES, className)}>
        {content}
      </ToolbarPrimitive.Button>
    );
  }
  // A value from the caller is dropped, since the item must be called "on" to match its group. The
  // disabled state goes to the group, which hands it down to its item.
  const { value: _value, disabled, ...itemProps } = props;
  // A group of one item gives the button the aria-checked state that the shared classes colour.
  // The group reports no change of its own: a click runs the caller's onClick, and the look
  // follows when pressed changes.
  return (
    <ToolbarPrimitive.ToggleGroup disabled={disabled} type="single" value={pressed ? 'on' : ''}>
      <ToolbarPrimitive.ToggleItem {...itemProps} className={cn(BUTTON_CLASSES, className)} value="on">
        {content}
      </ToolbarPrimitive.ToggleItem>
    </ToolbarPrimitive.ToggleGroup>
  );
}

export const ToolbarButton = withTooltip(PlainToolbarButton);

/** A row of controls; a thin line parts it from the next one, and without a button nothing shows. */
export function ToolbarGroup({ children }: { children: ReactNode }) {
  // The line belongs to the group before it, so it vanishes along with an empty group, and the
  // last group in the row hides its own.
  return (
    <div className="group/toolbar-group hidden items-center gap-0.5 has-[button]:flex">
      {children}
      <span className="mx-1 h-5 w-px shrink-0 bg-border group-last/toolbar-group:hidden" />
    </div>
  );
}
