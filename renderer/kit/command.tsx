import { Command as Primitive } from 'cmdk';
import { type ComponentProps, createContext, useContext } from 'react';
import { cn } from './class-names.ts';

const LabelContext = createContext<string | undefined>(undefined);

/** What can be chosen or done, found by typing. `label` names the field and the list to those who don't see them. */
export function Command({
  className,
  label,
  ...props
}: Omit<ComponentProps<typeof Primitive>, 'label'> & { label: string }) {
  return (
    <LabelContext value={label}>
      <Primitive
        label={label}
        // In a low popover its list scrolls, not the field over it.
        className={cn('flex max-h-[inherit] w-full flex-col overflow-hidden outline-none', className)}
        {...props}
      />
    </LabelContext>
  );
}

export function CommandInput({ className, ...props }: ComponentProps<typeof Primitive.Input>) {
  return (
    <Primitive.Input
      className={cn(
        'h-9 w-full shrink-0 border-b bg-transparent px-3 text-sm outline-none placeholder:text-muted-foreground',
        className,
      )}
      {...props}
    />
  );
}

export function CommandList({ className, ...props }: ComponentProps<typeof Primitive.List>) {
  const label = useContext(LabelContext);
  return (
    <Primitive.List
      {...(label === undefined ? {} : { label })}
      className={cn('max-h-72 scroll-py-1 overflow-y-auto p-1', className)}
      {...props}
    />
  );
}

export const CommandEmpty = Primitive.Empty;
export const CommandGroup = Primitive.Group;

export function CommandItem({ className, ...props }: ComponentProps<typeof Primitive.Item>) {
  return (
    <Primitive.Item
      className={cn(
        "flex cursor-default select-none items-center gap-2 rounded-md px-2 py-1.5 text-sm outline-none data-[disabled=true]:pointer-events-none data-[selected=true]:bg-accent data-[selected=true]:text-accent-foreground data-[disabled=true]:opacity-50 [&_svg:not([class*='size-'])]:size-4 [&_svg]:shrink-0",
        className,
      )}
      {...props}
    />
  );
}
// Lists that look for their items by this name keep finding them.
CommandItem.displayName = Primitive.Item.displayName;
