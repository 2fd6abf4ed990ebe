/*
 * Draws the small picture beside a step. A tool step hands over the name of its service and every
 * other step its kind, and a single lookup turns that string into a line icon or a service mark.
 */
import { Filter, History, PenLine, Repeat } from 'lucide-react';
import { cn } from '#renderer/kit/class-names.ts';
import { ServiceMark } from '#renderer/kit/service-mark.tsx';
import type { AutomationStep } from '#shared/automations/program.ts';

const ICONS = { ai: PenLine, repeat: Repeat, filter: Filter, check: History };

/** A kind of step, else the service that it reaches. */
export function KindIcon({ icon, className }: { icon: string; className?: string | undefined }) {
  // Own keys only, so a service named like "constructor" can't pick up something inherited from
  // Object.
  const Icon = Object.hasOwn(ICONS, icon) ? ICONS[icon as keyof typeof ICONS] : undefined;
  if (!Icon) return <ServiceMark service={icon} className={className ?? 'size-4'} />;
  return <Icon aria-hidden className={cn('size-4 shrink-0 text-muted-foreground', className)} />;
}

export function StepIcon({ step, className }: { step: AutomationStep; className?: string }) {
  return <KindIcon icon={step.kind === 'tool' ? step.service : step.kind} className={className} />;
}
