import type { ReactNode } from 'react';

/** A choice of an import, with its name at the left. */
export function ChoiceRow({ label, children }: { label: ReactNode; children: ReactNode }) {
  return (
    <div className="flex min-h-7 items-center justify-between gap-4">
      <span className="shrink-0">{label}</span>
      {children}
    </div>
  );
}
