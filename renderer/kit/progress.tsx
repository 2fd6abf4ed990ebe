import { cn } from './class-names.ts';

/** How far something has come, in percent; `label` names it for those who can't see it. */
export function Progress({ value, label, className }: { value: number; label: string; className?: string }) {
  return (
    <div
      data-slot="progress"
      role="progressbar"
      aria-label={label}
      aria-valuenow={Math.round(value)}
      className={cn('h-1.5 overflow-hidden rounded-full bg-primary/15', className)}
    >
      <div
        className="h-full rounded-full bg-primary transition-[width]"
        style={{ width: `${Math.min(100, Math.max(0, value))}%` }}
      />
    </div>
  );
}
