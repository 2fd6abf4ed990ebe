/*
 * Draws a tile with the mark of the first service among a program's steps, and a small badge that
 * counts the other ones. A program without tool steps gets a lightning icon instead.
 */
import { Zap } from 'lucide-react';
import { cn } from '#renderer/kit/class-names.ts';
import { ServiceMark } from '#renderer/kit/service-mark.tsx';
import { type AutomationProgram, allSteps } from '#shared/automations/program.ts';

/**
 * Classes for tile, mark and badge belong together per size, and the keys are also the allowed
 * values of the size prop.
 */
const TILES = {
  sm: { tile: 'size-8 rounded-md', mark: 'size-4', count: 'h-4 min-w-4 text-[10px]' },
  md: { tile: 'size-10 rounded-lg', mark: 'size-5', count: 'h-4.5 min-w-4.5 text-[11px]' },
};

/** Stands for a program in lists: the first service that it reaches, and how many others there are. */
export function ServiceLogos({
  program,
  size = 'sm',
  className,
}: {
  program: AutomationProgram;
  size?: keyof typeof TILES;
  className?: string;
}) {
  const reached = allSteps(program.steps).flatMap((step) => (step.kind === 'tool' ? [step.service] : []));
  // A Set drops repeats but keeps the order of first use: slack, notion, slack gives slack as
  // first and a badge of +1.
  const [first, ...others] = new Set(reached);
  const { tile, mark, count } = TILES[size];
  return (
    <span className={cn('relative grid shrink-0 place-content-center border bg-card', tile, className)}>
      {first ? (
        <ServiceMark service={first} className={mark} />
      ) : (
        <Zap aria-hidden className={cn('text-muted-foreground', mark)} />
      )}
      {others.length > 0 && (
        <span
          className={cn(
            'absolute -right-1.5 -bottom-1.5 grid place-content-center rounded-full border bg-card px-0.5 text-muted-foreground tabular-nums leading-none',
            count,
          )}
        >
          +{others.length}
        </span>
      )}
    </span>
  );
}
