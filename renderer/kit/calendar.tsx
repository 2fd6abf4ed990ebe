/*
 * Wraps react-day-picker's `DayPicker` in the app's language, colours and buttons. `Calendar`
 * joins the app's classes with the library's own and swaps some of the library's parts for the
 * components below, which the library then renders with props of its choosing. A caller's
 * `formatters`, `classNames` and `components` are merged entry by entry, and an entry given there
 * replaces the one here. Other props are spread last and win as a whole, `locale` included.
 */
import { ChevronDown, ChevronLeft, ChevronRight } from 'lucide-react';
import { type ComponentProps, useEffect, useRef } from 'react';
import {
  type Chevron,
  type DayButton,
  DayPicker,
  getDefaultClassNames,
  type Root,
  type WeekNumber,
} from 'react-day-picker';
import { de, enUS, es, fr, it, ja, ko, zhCN, zhTW } from 'react-day-picker/locale';
import { useTranslation } from 'react-i18next';
import type { SupportedUiLanguage } from '#shared/ui-language.ts';
import { type ButtonLook, buttonVariants } from './button.tsx';
import { cn } from './class-names.ts';

/**
 * `satisfies` makes a supported language without a locale a type error, yet keeps the exact type
 * of each entry.
 */
const LOCALES = {
  ko,
  en: enUS,
  de,
  es,
  fr,
  it,
  ja,
  'zh-Hans': zhCN,
  'zh-Hant': zhTW,
} satisfies Record<SupportedUiLanguage, object>;

export function Calendar({
  className,
  classNames,
  showOutsideDays = true,
  captionLayout = 'label',
  buttonVariant = 'ghost',
  formatters,
  components,
  ...props
}: ComponentProps<typeof DayPicker> & { buttonVariant?: ButtonLook['variant'] }) {
  const { i18n } = useTranslation();
  // The library's class names are kept beside the app's. Without them the `rtl:` rules on the
  // root, which look for `.rdp-button_next` and `.rdp-button_previous`, would match nothing.
  const base = getDefaultClassNames();
  // Shared by both arrows. `--cell` is set to 32px on the calendar's root and also sizes the
  // caption and the days, so one value changes them together.
  const navigation = cn(
    buttonVariants({ variant: buttonVariant }),
    'size-(--cell) p-0 aria-disabled:opacity-50',
  );
  // With week numbers shown, the first cell of a row holds the number. The rule that rounds the
  // left edge of a selected day then has to look at the second cell instead of the first.
  return (
    <DayPicker
      locale={LOCALES[i18n.language as SupportedUiLanguage]}
      showOutsideDays={showOutsideDays}
      captionLayout={captionLayout}
      className={cn(
        'group/calendar bg-background p-3 [--cell:32px] [[data-slot=card-content]_&]:bg-transparent [[data-slot=popover-content]_&]:bg-transparent',
        'rtl:[&_.rdp-button_next>svg]:rotate-180 rtl:[&_.rdp-button_previous>svg]:rotate-180',
        className,
      )}
      formatters={{
        formatMonthDropdown: (date) => date.toLocaleString(undefined, { month: 'short' }),
        ...formatters,
      }}
      classNames={{
        root: cn('w-fit', base.root),
        months: cn('relative flex flex-col gap-4 md:flex-row', base.months),
        month: cn('flex w-full flex-col gap-3', base.month),
        nav: cn('absolute inset-x-0 top-0 flex items-center justify-between', base.nav),
        button_previous: cn(navigation, base.button_previous),
        button_next: cn(navigation, base.button_next),
        month_caption: cn(
          'flex h-(--cell) items-center justify-center px-(--cell) font-medium text-sm',
          base.month_caption,
        ),
        dropdowns: cn('flex h-(--cell) items-center gap-1.5 text-sm', base.dropdowns),
        month_grid: 'w-full border-collapse',
        weekdays: cn('flex', base.weekdays),
        weekday: cn('flex-1 font-normal text-muted-foreground text-xs', base.weekday),
        week: cn('mt-1 flex w-full', base.week),
        day: cn(
          'relative aspect-square h-full flex-1 p-0 text-center [&:last-child[data-selected=true]_button]:rounded-r-md',
          props.showWeekNumber
            ? '[&:nth-child(2)[data-selected=true]_button]:rounded-l-md'
            : '[&:first-child[data-selected=true]_button]:rounded-l-md',
          base.day,
        ),
        range_start: cn('rounded-l-md bg-accent', base.range_start),
        range_middle: cn('rounded-none', base.range_middle),
        range_end: cn('rounded-r-md bg-accent', base.range_end),
        today: cn('rounded-md bg-accent text-accent-foreground', base.today),
        outside: cn('text-muted-foreground', base.outside),
        disabled: cn('text-muted-foreground opacity-50', base.disabled),
        hidden: cn('invisible', base.hidden),
        ...classNames,
      }}
      components={{
        Root: CalendarRoot,
        Chevron: CalendarChevron,
        DayButton: CalendarDayButton,
        WeekNumber: CalendarWeekNumber,
        ...components,
      }}
      {...props}
    />
  );
}

/**
 * The library hands its ref over under the name `rootRef`, so it has to be put on the element by
 * hand.
 */
function CalendarRoot({ rootRef, ...props }: ComponentProps<typeof Root>) {
  return <div data-slot="calendar" ref={rootRef} {...props} />;
}

/**
 * Whatever is neither left nor right gets the chevron that points down, a missing orientation
 * included. `size` is taken out so that the class alone decides it.
 */
function CalendarChevron({ className, orientation, size: _size, ...props }: ComponentProps<typeof Chevron>) {
  const Icon = orientation === 'left' ? ChevronLeft : orientation === 'right' ? ChevronRight : ChevronDown;
  return <Icon className={cn('size-4', className)} {...props} />;
}

/**
 * `week` is an object of the library's and is taken out so that it doesn't end up as an attribute
 * of the cell.
 */
function CalendarWeekNumber({ children, week: _week, ...props }: ComponentProps<typeof WeekNumber>) {
  return (
    <td {...props}>
      <div className="flex size-(--cell) items-center justify-center text-center">{children}</div>
    </td>
  );
}

/**
 * Stands in for the library's own day button, so moving the focus is its job too.
 */
export function CalendarDayButton({ className, day, modifiers, ...props }: ComponentProps<typeof DayButton>) {
  const button = useRef<HTMLButtonElement>(null);
  // The library marks the focused day only with a modifier; the real focus has to follow it here,
  // or the arrow keys would seem to do nothing. It runs when the modifier changes, so other
  // renders don't pull the focus back.
  useEffect(() => {
    if (modifiers.focused) button.current?.focus();
  }, [modifiers.focused]);
  // In a range from the 3rd to the 6th all four days are `selected`: the 3rd is the start, the 4th
  // and 5th are the middle, the 6th is the end. A day counts as single only if it is none of
  // these, so the range keeps its paler middle.
  const { selected, range_start: start, range_end: end, range_middle: middle } = modifiers;
  // `data-day` is written in the date format of the runtime's locale, so its text differs from one
  // machine to another.
  return (
    <button
      ref={button}
      type="button"
      data-day={day.date.toLocaleDateString()}
      data-selected-single={Boolean(selected && !start && !end && !middle)}
      data-range-start={start}
      data-range-end={end}
      data-range-middle={middle}
      className={cn(
        buttonVariants({ variant: 'ghost', size: 'icon' }),
        'aspect-square size-auto w-full min-w-(--cell) font-normal leading-none',
        'data-[range-end=true]:bg-primary data-[range-middle=true]:bg-accent data-[range-start=true]:bg-primary data-[selected-single=true]:bg-primary',
        'data-[range-end=true]:text-primary-foreground data-[range-middle=true]:text-accent-foreground data-[range-start=true]:text-primary-foreground data-[selected-single=true]:text-primary-foreground',
        'data-[range-middle=true]:rounded-none',
        modifiers.focused && 'relative z-10 ring-[3px] ring-ring/50',
        className,
      )}
      {...props}
    />
  );
}
