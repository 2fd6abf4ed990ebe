/*
 * Supplies the titles, texts, rows and buttons that steps are put together from, which keeps their
 * spacing and type alike. The text and layout parts are plain wrappers; a `className` from the
 * step is added after their own classes. `StepMainButton` is the part with behaviour, as it
 * watches where the focus is and may take it.
 */
import { Check } from 'lucide-react';
import { type ComponentProps, type ReactNode, useEffect, useRef } from 'react';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';

/** Names the step, too, for whoever hears instead of seeing. */
export const STEP_TITLE_ID = 'onboarding-step-title';

interface PartProps {
  className?: string;
  children: ReactNode;
}

/**
 * Meant to be on the page once at a time: the id is fixed, and ids have to be unique in a
 * document.
 */
export function StepTitle({ className, children }: PartProps) {
  return (
    <h2
      id={STEP_TITLE_ID}
      className={cn('mt-5 text-balance text-center font-semibold text-xl leading-snug', className)}
    >
      {children}
    </h2>
  );
}

export function StepBody({ className, children }: PartProps) {
  return (
    <p
      className={cn('mx-auto mt-1.5 max-w-[440px] text-balance text-center text-muted-foreground', className)}
    >
      {children}
    </p>
  );
}

export function StepNote({ className, children }: PartProps) {
  return (
    <p className={cn('mt-2 text-balance text-center text-muted-foreground text-xs', className)}>{children}</p>
  );
}

export function StepRows({ className, children }: PartProps) {
  return <div className={cn('mt-4 grid gap-3', className)}>{children}</div>;
}

/** The bar at the bottom, also of a step that doesn't fill the dialog. */
export function StepFooter({ className, children }: PartProps) {
  return <div className={cn('mt-auto pt-4', className)}>{children}</div>;
}

export function StepButtons({ className, children }: PartProps) {
  return <div className={cn('flex flex-wrap justify-center gap-2', className)}>{children}</div>;
}

/** The button that leads on. It takes the focus whenever nothing else has it, so that Enter is enough. */
export function StepMainButton(props: ComponentProps<typeof Button>) {
  const button = useRef<HTMLButtonElement>(null);
  const { disabled = false } = props;
  // Without a dependency list this runs after each render of the button. That catches the moment
  // it becomes enabled, and the one when a focused text field has been replaced, as after Enter in
  // `OwnProfession`.
  useEffect(() => {
    const { activeElement } = document;
    // The focus falls back to the body when the element that had it is removed, and a dialog may
    // hold it itself. Both count as free; a field in use keeps it.
    const isFree = !activeElement || activeElement === document.body || activeElement.role === 'dialog';
    if (!disabled && isFree) button.current?.focus();
  });
  // The props come last, so a caller can replace the size.
  return <Button ref={button} size="lg" {...props} />;
}

/**
 * The label takes the width that is left and may shrink, which keeps `right` at the end of the
 * row. Without `sub` there is no second line.
 */
export function StepRow({
  icon,
  label,
  sub,
  right,
}: {
  /** 16 pixels. */
  icon: ReactNode;
  label: string;
  sub?: string;
  right?: ReactNode;
}) {
  return (
    <div className="flex items-center gap-3">
      <span className="grid size-8 shrink-0 place-items-center rounded-full bg-secondary text-secondary-foreground [&_svg]:size-4">
        {icon}
      </span>
      <span className="min-w-0 flex-1 font-semibold">
        {label}
        {sub && <span className="block font-normal text-muted-foreground text-xs">{sub}</span>}
      </span>
      {right}
    </div>
  );
}

/** At the end of a row for what is on. */
export function StepRowOn({ children }: { children: ReactNode }) {
  // The check mark is hidden from screen readers, so the children have to say in words that it is
  // on.
  return (
    <span className="flex items-center gap-1.5 font-semibold text-sm">
      <span className="grid size-4 place-items-center rounded-full bg-foreground text-background">
        <Check className="size-3" strokeWidth={3} aria-hidden />
      </span>
      {children}
    </span>
  );
}
