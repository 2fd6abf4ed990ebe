/*
 * Building blocks for menus and settings: a group caption, a row with a switch, and a card that
 * shows a setting's value. They hold no setting of their own: the caller passes the current value
 * and is told of a press. The toggle row has two looks, which differ in where the description goes
 * and whether an icon is shown.
 */
import { ChevronRight } from 'lucide-react';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { cn } from '#renderer/kit/class-names.ts';
import { Switch } from '#renderer/kit/switch.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';

/** The caption of a group of rows. */
export function SectionLabel({ children }: { children: ReactNode }) {
  return <p className="px-2 pt-2 pb-1 font-semibold text-muted-foreground text-xs">{children}</p>;
}

/** Something that is on or off, as a row of a menu. */
export function MenuToggleRow({
  title,
  checked,
  onCheckedChange,
  disabled = false,
  description,
  badge,
  statusText,
  icon,
  presentation = 'compact',
  balanceDescription = false,
  fullRowToggle = false,
}: {
  title: string;
  checked: boolean;
  onCheckedChange: (checked: boolean) => void;
  disabled?: boolean;
  /** Compact rows show it as their tooltip. */
  description?: string | undefined;
  badge?: ReactNode;
  /** Takes the place of the switch. */
  statusText?: string | undefined;
  /**
   * Shown in grouped rows only; compact rows leave it out.
   */
  icon?: ReactNode;
  presentation?: 'compact' | 'grouped';
  /**
   * Only has an effect on the description of a grouped row.
   */
  balanceDescription?: boolean;
  /** A press anywhere on the row counts. */
  fullRowToggle?: boolean;
}) {
  // Ties the title to the switch as its accessible name. The badge sits in the same element, so
  // its text is part of that name.
  const id = useId();
  const isGrouped = presentation === 'grouped';
  const row = (
    // biome-ignore lint/a11y/noStaticElementInteractions: the switch in it does the same for the keyboard
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      className={cn(
        'flex items-center gap-3 rounded-md px-2 text-sm',
        isGrouped ? 'py-2.5' : 'min-h-8 py-1',
        disabled && 'opacity-50',
        fullRowToggle && !disabled && !statusText && 'hover:bg-accent',
      )}
      onClick={(event) => {
        // A press on the switch bubbles up to the row as well. Without this check, one press would
        // call `onCheckedChange` twice, once from the switch and once from here.
        const isOnSwitch = event.target instanceof Element && event.target.closest('[role="switch"]');
        // The row follows the same limits as the switch: nothing happens when it is disabled, or
        // when a status text has taken the switch's place.
        if (fullRowToggle && !disabled && !statusText && !isOnSwitch) onCheckedChange(!checked);
      }}
    >
      {isGrouped && icon && (
        <span className="grid size-8 shrink-0 place-content-center rounded-md bg-muted [&_svg]:size-4">
          {icon}
        </span>
      )}
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-2" id={id}>
          {title}
          {badge}
        </span>
        {isGrouped && description && (
          <span className={cn('block text-muted-foreground text-xs', balanceDescription && 'text-balance')}>
            {description}
          </span>
        )}
      </span>
      {statusText ? (
        <span className="text-muted-foreground text-xs">{statusText}</span>
      ) : (
        <Switch
          size="compact"
          aria-labelledby={id}
          checked={checked}
          disabled={disabled}
          onCheckedChange={onCheckedChange}
        />
      )}
    </div>
  );
  // A grouped row already shows its description under the title, and without a description there
  // is nothing for a tooltip to say.
  if (isGrouped || !description) return row;
  return (
    <Tooltip>
      <TooltipTrigger asChild>{row}</TooltipTrigger>
      <TooltipContent side="left">{description}</TooltipContent>
    </Tooltip>
  );
}

/** A setting with its current value, which a press opens. */
export function BasicSettingCard({
  icon,
  label,
  value,
  active = false,
  trailing = <ChevronRight className="size-4 text-muted-foreground" aria-hidden />,
  className,
  ...props
}: Omit<ComponentProps<'button'>, 'value'> & {
  icon: ReactNode;
  label: string;
  /**
   * Text to show. The button's own `value` attribute is taken out of the accepted props, so the
   * name is free for this.
   */
  value: string;
  /**
   * Colours the icon; it doesn't change what a press does.
   */
  active?: boolean;
  /**
   * The arrow is only the default for undefined, so passing null leaves the place empty.
   */
  trailing?: ReactNode;
}) {
  // The remaining props, such as `onClick` and `disabled`, go to the button itself. They are
  // spread after `type`, so a `type` given by the caller wins over the one set here.
  return (
    <button
      type="button"
      className={cn(
        'flex w-full items-center gap-3 rounded-lg border px-3 py-2 text-left text-sm outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring disabled:pointer-events-none disabled:opacity-50',
        className,
      )}
      {...props}
    >
      <span className={cn('shrink-0 [&_svg]:size-4', active ? 'text-primary' : 'text-muted-foreground')}>
        {icon}
      </span>
      <span className="min-w-0 flex-1">
        <span className="block text-muted-foreground text-xs">{label}</span>
        <span className="block truncate">{value}</span>
      </span>
      {trailing}
    </button>
  );
}
