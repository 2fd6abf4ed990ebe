/*
 * Holds what the subscription sections share: the reduction of a status to one of three states,
 * and the pieces that show it. The pieces keep no state and fetch nothing; texts, flags and
 * handlers come from the section that uses them.
 */
import { LoaderCircle, RefreshCw, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';

export type ConnectionState = 'not-installed' | 'signed-out' | 'connected';

/**
 * Takes just the two flags it needs, so statuses of different subscriptions fit as long as they
 * have both.
 */
export function connectionStateOf(status: {
  installed: boolean;
  subscriptionAuthenticated: boolean;
}): ConnectionState {
  // Installation is looked at first: a program that isn't installed counts as not-installed even
  // if the status says it is authenticated.
  if (!status.installed) return 'not-installed';
  return status.subscriptionAuthenticated ? 'connected' : 'signed-out';
}

/**
 * The Record type makes a new connection state fail to compile until it has a colour here.
 */
const DOT_COLOURS: Readonly<Record<ConnectionState, string>> = {
  'not-installed': 'bg-muted-foreground/50',
  'signed-out': 'bg-warning',
  connected: 'bg-success',
};

export function Checking({ children }: { children: ReactNode }) {
  return (
    <p role="status" className="flex items-center gap-2 py-2 text-muted-foreground text-sm">
      <LoaderCircle aria-hidden className="size-4 animate-spin" />
      {children}
    </p>
  );
}

export function CheckFailed({
  message,
  recheck,
  className,
  isBusy,
  onRecheck,
}: {
  message: string;
  recheck: string;
  /**
   * Sets the colour of the row, so that a section can choose how grave a failed check looks.
   */
  className: string;
  isBusy: boolean;
  onRecheck: () => void;
}) {
  // The button sets its own text colour, or it would take on the warning colour of the row around
  // it.
  return (
    <div role="alert" className={cn('flex items-center gap-2 text-sm', className)}>
      <TriangleAlert aria-hidden className="size-4 shrink-0" />
      <span className="min-w-0 flex-1">{message}</span>
      <Button variant="outline" size="sm" className="text-foreground" disabled={isBusy} onClick={onRecheck}>
        {recheck}
      </Button>
    </div>
  );
}

export function StatusBox({
  state,
  label,
  version,
  children,
}: {
  state: ConnectionState;
  label: string;
  version?: string | null;
  /** Its buttons. */
  children: ReactNode;
}) {
  // The dot is hidden from screen readers, so the label has to tell the state by itself. Only
  // label and version are in the live region; the buttons stay outside it.
  return (
    <div className="flex items-center gap-3 rounded-lg border bg-card p-3 text-sm">
      <span aria-hidden className={cn('size-2.5 shrink-0 rounded-full', DOT_COLOURS[state])} />
      <div role="status" className="min-w-0 flex-1">
        <p className="font-medium">{label}</p>
        {version && <p className="truncate text-muted-foreground text-xs">{version}</p>}
      </div>
      {children}
    </div>
  );
}

/** A button of the status box: its mark turns while what it began is under way. */
export function StatusButton({
  isRunning,
  disabled,
  onClick,
  children,
}: {
  /**
   * Separate from disabled, because a button can be blocked by something else's work without its
   * own mark turning.
   */
  isRunning: boolean;
  disabled: boolean;
  onClick: () => void;
  children: ReactNode;
}) {
  return (
    <Button variant="outline" size="sm" disabled={disabled} onClick={onClick}>
      <RefreshCw aria-hidden className={cn(isRunning && 'animate-spin')} />
      {children}
    </Button>
  );
}

/** What the user has to do outside of Orvo. */
export function SetupHint({
  title,
  description,
  command,
}: {
  title: string;
  description: string;
  /** For a terminal. */
  command?: string;
}) {
  return (
    <section className="grid gap-1 rounded-lg border p-3 text-sm">
      <h4 className="font-medium">{title}</h4>
      <p className="text-muted-foreground text-xs">{description}</p>
      {command && (
        <code className="mt-1 select-text break-all rounded-md bg-muted px-2.5 py-1.5 font-mono text-xs">
          {command}
        </code>
      )}
    </section>
  );
}
