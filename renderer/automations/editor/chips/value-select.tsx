/*
 * Shows a value by its name in a chip and offers the choices in a menu. The parent holds the
 * value: a pick goes straight to `onChange` as a plain string, and the chip follows when the new
 * value comes back.
 */
import type { ReactNode } from 'react';
import { ChipSelectTrigger, Select, SelectContent, SelectItem } from '#renderer/kit/select.tsx';
import { type Choice, withCurrent } from './choices.ts';

/** A value that is picked by its name. */
export function ValueSelect({
  value,
  label,
  choices,
  ariaLabel,
  icon,
  onChange,
}: {
  value: string;
  /** Names a value that isn't among the choices. */
  label: string;
  choices: readonly Choice[];
  ariaLabel: string;
  icon?: ReactNode;
  onChange: (value: string) => void;
}) {
  const offered = withCurrent(choices, value, label);
  // The name from the list wins over `label`, which is used only when no offered choice has this
  // value.
  const shown = offered.find((choice) => choice.value === value)?.label ?? label;
  return (
    <Select value={value} onValueChange={onChange}>
      <ChipSelectTrigger
        aria-label={ariaLabel}
        placeholder={label}
        className="h-6 min-w-0 max-w-full shrink gap-1 px-2 font-normal"
      >
        <span className="flex items-center gap-1">
          {icon}
          <span className="truncate">{shown}</span>
        </span>
      </ChipSelectTrigger>
      <SelectContent className="max-w-80">
        {offered.map((choice) => (
          <SelectItem key={choice.value} value={choice.value}>
            {choice.label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  );
}
