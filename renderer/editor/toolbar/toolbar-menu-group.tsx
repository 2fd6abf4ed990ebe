import { DropdownMenu } from 'radix-ui';
import type { ComponentProps } from 'react';

interface ToolbarMenuGroupProps extends ComponentProps<typeof DropdownMenu.RadioGroup> {
  label?: string;
}

/** Choices in a menu of which one holds. */
export function ToolbarMenuGroup({ label, children, ...props }: ToolbarMenuGroupProps) {
  return (
    <>
      <DropdownMenu.Separator className="peer/separator my-1 hidden h-px bg-border [[role=group]:has([role^=menuitem])+&]:block" />
      <DropdownMenu.RadioGroup {...props} className="hidden p-1 has-[[role^=menuitem]]:block">
        {label && (
          <DropdownMenu.Label className="px-2 py-1 text-xs font-semibold text-muted-foreground select-none">
            {label}
          </DropdownMenu.Label>
        )}
        {children}
      </DropdownMenu.RadioGroup>
    </>
  );
}
