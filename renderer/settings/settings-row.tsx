import type { ReactNode } from 'react';

/** What the user sets at the right, and what it is at the left. Rows stand in `SettingsRows`. */
export function SettingsRow({
  icon,
  label,
  description,
  footer,
  children,
}: {
  icon?: ReactNode;
  /** Text, or text with a mark beside it. */
  label: ReactNode;
  description?: ReactNode;
  /** Hints and errors. */
  footer?: ReactNode;
  children?: ReactNode;
}) {
  return (
    <div className="flex items-center justify-between gap-8 py-4">
      <div className="flex min-w-0 flex-1 items-center gap-3">
        {icon && <div className="shrink-0">{icon}</div>}
        <div className="min-w-0 flex-1">
          <div className="font-medium text-sm">{label}</div>
          {description && <div className="mt-0.5 text-muted-foreground text-xs">{description}</div>}
          {footer && <div className="mt-1.5 text-xs">{footer}</div>}
        </div>
      </div>
      {children && <div className="shrink-0">{children}</div>}
    </div>
  );
}

/** A column of rows with a line between them. */
export function SettingsRows({ children }: { children: ReactNode }) {
  return <div className="divide-y">{children}</div>;
}
