/*
 * Wraps radio choices of a menu in a group with an optional heading and a separator before it.
 */
import type { ComponentProps } from 'react';
import {
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuSeparator,
} from '#renderer/kit/dropdown-menu.tsx';

interface ToolbarMenuGroupProps extends ComponentProps<typeof DropdownMenuRadioGroup> {
  label?: string;
}

/** Choices in a menu of which one holds. */
export function ToolbarMenuGroup({ label, children, ...props }: ToolbarMenuGroupProps) {
  // Styles alone decide what shows: a group without menu items stays hidden, and the separator
  // appears only directly after a group that has some.
  return (
    <>
      <DropdownMenuSeparator className="peer/separator hidden [[role=group]:has([role^=menuitem])+&]:block" />
      <DropdownMenuRadioGroup {...props} className="hidden has-[[role^=menuitem]]:block">
        {label && <DropdownMenuLabel className="font-semibold">{label}</DropdownMenuLabel>}
        {children}
      </DropdownMenuRadioGroup>
    </>
  );
}
