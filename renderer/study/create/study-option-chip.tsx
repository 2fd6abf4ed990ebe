/*
 * Draws a pill-shaped toggle whose state belongs to the parent: a click just calls `onClick`, and
 * the look changes once `selected` does.
 */
import { Circle, CircleCheck } from 'lucide-react';
import type { ReactNode } from 'react';
import { cn } from '#renderer/kit/class-names.ts';

export function StudyOptionChip({
  label,
  selected,
  badge,
  onClick,
}: {
  label: string;
  selected: boolean;
  badge?: ReactNode;
  onClick: () => void;
}) {
  // The shape tells the state as well as the colour; screen readers get it from `aria-pressed`, as
  // the icon is hidden from them.
  const Icon = selected ? CircleCheck : Circle;
  return (
    <button
      type="button"
      aria-pressed={selected}
      onClick={onClick}
      className={cn(
        'flex h-8 min-w-0 items-center gap-1.5 rounded-full border px-3 text-sm outline-none transition-colors hover:bg-accent/60 focus-visible:ring-2 focus-visible:ring-ring',
        selected && 'border-primary bg-primary/10',
      )}
    >
      <Icon
        className={cn('size-4 shrink-0', selected ? 'fill-primary text-background' : 'text-muted-foreground')}
        aria-hidden
      />
      <span className="truncate">{label}</span>
      {badge}
    </button>
  );
}
