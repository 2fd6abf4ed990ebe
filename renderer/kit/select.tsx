/*
 * Dresses Radix's select in the app's buttons and menu styles. The root holds the value and the
 * open state and shares them through context, so a trigger and the content work only inside it.
 * Choosing an item updates the root, and the trigger then shows that item's text.
 */
import { Check, ChevronDown } from 'lucide-react';
import { Select as Primitive } from 'radix-ui';
import type { ComponentProps, ComponentType } from 'react';
import { Button } from './button.tsx';
import { cn } from './class-names.ts';
import { FADE_ZOOM, FLOATING_SURFACE, MENU_ITEM, SLIDE_FROM_ANCHOR } from './overlay-styles.ts';

/**
 * Used as it is: `value`, `onValueChange` and `disabled` are given here, not to the trigger.
 */
export const Select = Primitive.Root;

/**
 * The button's props and the text to show while nothing is chosen.
 */
type TriggerProps = ComponentProps<typeof Button> & { placeholder?: string };

export function SelectTrigger({ className, children, placeholder, ...props }: TriggerProps) {
  // With `asChild` the trigger's behaviour goes onto the `Button` instead of a second button
  // around it. Children replace the chosen item's text; without them Radix fills it in. The span
  // cuts off a long text, so that the arrow keeps its place.
  return (
    <Primitive.Trigger asChild>
      <Button variant="outline" className={cn('justify-between font-normal', className)} {...props}>
        <span className="truncate">
          <Primitive.Value placeholder={placeholder}>{children}</Primitive.Value>
        </span>
        <ChevronDown className="opacity-50" aria-hidden />
      </Button>
    </Primitive.Trigger>
  );
}

/** The small one, for a row of choices. Shows its children, else what is chosen. */
export function ChipSelectTrigger({
  icon: Icon,
  className,
  children,
  placeholder,
  ...props
}: TriggerProps & { icon?: ComponentType<{ className?: string }> }) {
  // Works like the larger trigger. The padding is repeated for buttons with an `svg` directly
  // inside, which this one has because of its arrow.
  return (
    <Primitive.Trigger asChild>
      <Button
        variant="outline"
        className={cn('h-7 gap-1.5 rounded-full px-2.5 text-xs has-[>svg]:px-2.5', className)}
        {...props}
      >
        {Icon && <Icon className="size-3 opacity-50" />}
        <span className="truncate">
          <Primitive.Value placeholder={placeholder}>{children}</Primitive.Value>
        </span>
        <ChevronDown className="size-3 opacity-50" aria-hidden />
      </Button>
    </Primitive.Trigger>
  );
}

/** Its items, and whatever else is to stand between or under them. */
export function SelectContent({ className, children, ...props }: ComponentProps<typeof Primitive.Content>) {
  // The portal takes the list out of its parents, which could otherwise clip it. Position `popper`
  // anchors it to the trigger and supplies the two size variables: the list is at least as wide as
  // the trigger and scrolls when the window leaves too little height.
  return (
    <Primitive.Portal>
      <Primitive.Content
        position="popper"
        sideOffset={4}
        className={cn(
          'z-50 max-h-(--radix-select-content-available-height) min-w-(--radix-select-trigger-width) overflow-y-auto p-1',
          FLOATING_SURFACE,
          FADE_ZOOM,
          SLIDE_FROM_ANCHOR,
          className,
        )}
        {...props}
      >
        <Primitive.Viewport>{children}</Primitive.Viewport>
      </Primitive.Content>
    </Primitive.Portal>
  );
}

export function SelectItem({ className, children, ...props }: ComponentProps<typeof Primitive.Item>) {
  // What stands in `ItemText` is also what the trigger shows once this item is chosen, so the
  // check mark is kept outside it. The right padding of 32 px makes room for that mark: 8 px from
  // the edge and 16 px wide, it leaves 8 px to the text.
  return (
    <Primitive.Item className={cn(MENU_ITEM, 'pr-8', className)} {...props}>
      <Primitive.ItemText>{children}</Primitive.ItemText>
      <Primitive.ItemIndicator className="absolute right-2">
        <Check className="size-4" aria-hidden />
      </Primitive.ItemIndicator>
    </Primitive.Item>
  );
}
