import { ChevronDown } from 'lucide-react';
import { Toolbar as ToolbarPrimitive, Tooltip } from 'radix-ui';
import { type ComponentProps, type ComponentType, type ReactNode, useEffect, useState } from 'react';

interface TooltipSettings {
  tooltip?: ReactNode;
  tooltipProps?: ComponentProps<typeof Tooltip.Root>;
  tooltipTriggerProps?: ComponentProps<typeof Tooltip.Trigger>;
  tooltipContentProps?: ComponentProps<typeof Tooltip.Content>;
}

export function TooltipContent({
  children,
  sideOffset = 4,
  ...props
}: ComponentProps<typeof Tooltip.Content>) {
  return (
    <Tooltip.Portal>
      <Tooltip.Content
        {...props}
        className="z-50 rounded-md bg-primary px-2.5 py-1.5 text-xs text-primary-foreground"
        sideOffset={sideOffset}
      >
        {children}
      </Tooltip.Content>
    </Tooltip.Portal>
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
    const [isDrawn, setIsDrawn] = useState(false);
    // A tooltip costs more than its button, and a toolbar should be there at once.
    useEffect(() => setIsDrawn(true), []);
    const view = <View {...(props as unknown as Props)} />;
    if (!tooltip || !isDrawn) return view;
    return (
      <Tooltip.Provider delayDuration={400}>
        <Tooltip.Root {...tooltipProps}>
          <Tooltip.Trigger asChild {...tooltipTriggerProps}>
            {view}
          </Tooltip.Trigger>
          <TooltipContent {...tooltipContentProps}>{tooltip}</TooltipContent>
        </Tooltip.Root>
      </Tooltip.Provider>
    );
  };
}

const BUTTON_CLASSES =
  'inline-flex h-7 min-w-7 cursor-pointer items-center justify-center gap-1 rounded-md px-1.5 text-sm whitespace-nowrap text-foreground outline-none select-none hover:bg-accent hover:text-accent-foreground focus-visible:ring-2 focus-visible:ring-ring disabled:pointer-events-none disabled:opacity-50 data-[state=on]:bg-accent data-[state=on]:text-accent-foreground [&_svg]:size-4 [&_svg]:shrink-0';

interface ToolbarButtonProps extends ComponentProps<'button'> {
  /** Given a value, the button is one that switches on and off. */
  pressed?: boolean;
  isDropdown?: boolean;
}

function PlainToolbarButton({ pressed, isDropdown, children, className = '', ...props }: ToolbarButtonProps) {
  const content = isDropdown ? (
    <>
      <span className="flex flex-1 items-center gap-2">{children}</span>
      <ChevronDown aria-hidden className="size-3.5! text-muted-foreground" />
    </>
  ) : (
    children
  );
  if (typeof pressed !== 'boolean') {
    return (
      <ToolbarPrimitive.Button type="button" {...props} className={`${BUTTON_CLASSES} ${className}`}>
        {content}
      </ToolbarPrimitive.Button>
    );
  }
  const { value: _value, disabled, ...itemProps } = props;
  return (
    <ToolbarPrimitive.ToggleGroup disabled={disabled} type="single" value={pressed ? 'on' : ''}>
      <ToolbarPrimitive.ToggleItem {...itemProps} className={`${BUTTON_CLASSES} ${className}`} value="on">
        {content}
      </ToolbarPrimitive.ToggleItem>
    </ToolbarPrimitive.ToggleGroup>
  );
}

export const ToolbarButton = withTooltip(PlainToolbarButton);

/** A row of controls; a thin line parts it from the next one, and without a button nothing shows. */
export function ToolbarGroup({ children }: { children: ReactNode }) {
  return (
    <div className="group/toolbar-group hidden items-center gap-0.5 has-[button]:flex">
      {children}
      <span className="mx-1 h-5 w-px shrink-0 bg-border group-last/toolbar-group:hidden" />
    </div>
  );
}
