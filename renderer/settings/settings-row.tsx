import { type ReactNode, useId } from 'react';
import { controlsOf } from '#renderer/kit/controls-of.ts';
import { Switch } from '#renderer/kit/switch.tsx';

interface RowProps {
  icon?: ReactNode;
  /** Text, or text with a mark beside it. */
  label: ReactNode;
  description?: ReactNode;
  /** Hints and errors. */
  footer?: ReactNode;
}

/** What the user sets at the right, and what it is at the left. Rows stand in `SettingsRows`. */
export function SettingsRow({
  icon,
  label,
  description,
  footer,
  children,
}: RowProps & { children?: ReactNode }) {
  const id = useId();
  // Fields have labels of their own.
  const needsName = typeof label === 'string' && Boolean(children);
  return (
    <div
      {...(needsName && controlsOf(id))}
      className="flex flex-wrap items-center justify-between gap-x-8 gap-y-2 py-4"
    >
      {/* Beside too narrow a text, what the user sets goes below it. */}
      <div className="flex min-w-0 flex-1 basis-36 items-center gap-3">
        {icon && <div className="shrink-0">{icon}</div>}
        <div className="min-w-0 flex-1">
          <div id={id} className="font-medium text-sm">
            {label}
          </div>
          {description && <div className="mt-0.5 text-muted-foreground text-xs">{description}</div>}
          {footer && <div className="mt-1.5 text-xs empty:hidden">{footer}</div>}
        </div>
      </div>
      {children && <div className="shrink-0">{children}</div>}
    </div>
  );
}

/** A row with a switch, which its text turns as well. */
export function SettingsSwitchRow({
  label,
  description,
  checked,
  disabled,
  onCheckedChange,
  ...row
}: RowProps & {
  checked: boolean;
  disabled?: boolean;
  onCheckedChange: (checked: boolean) => void;
}) {
  const id = useId();
  return (
    <SettingsRow
      {...row}
      label={<label htmlFor={id}>{label}</label>}
      description={description && <span id={`${id}-description`}>{description}</span>}
    >
      <Switch
        id={id}
        aria-describedby={description ? `${id}-description` : undefined}
        checked={checked}
        disabled={disabled}
        onCheckedChange={onCheckedChange}
      />
    </SettingsRow>
  );
}

/** A column of rows with a line between them. */
export function SettingsRows({ children }: { children: ReactNode }) {
  return <div className="divide-y">{children}</div>;
}
