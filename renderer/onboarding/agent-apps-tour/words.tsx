import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { progress, type Span, useSceneTime } from './scene-time.ts';

/** Comes up at its time. Its place is kept for it, so that nothing jumps. */
export function Appearing({
  at,
  className,
  children,
}: {
  at: number;
  className?: string;
  children: ReactNode;
}) {
  const shown = progress(useSceneTime(), at, at + 0.3);
  return (
    <div className={className} style={{ opacity: shown, transform: `translateY(${4 * (1 - shown)}px)` }}>
      {children}
    </div>
  );
}

/** Written letter by letter. */
export function Typed({
  span: [from, to],
  text,
  caret = false,
}: {
  span: Span;
  text: string;
  caret?: boolean;
}) {
  const time = useSceneTime();
  const length = Math.round(text.length * progress(time, from, to));
  const hasCaret = caret && time >= from && time <= to + 0.25;
  return (
    <>
      {text.slice(0, length)}
      {hasCaret && <span className="-mr-px inline-block h-[1em] w-px translate-y-[0.15em] bg-current" />}
      {/* Lines break where they will when all is written. */}
      <span className="opacity-0">{text.slice(length)}</span>
    </>
  );
}

/** What the app says, once it has looked at the notes. */
export function Answer({ span, text }: { span: Span; text: string }) {
  return (
    <p>
      <Typed span={span} text={text} />
    </p>
  );
}

/** What was said, and when or by whom. */
export function Line({
  label,
  highlight,
  children,
}: {
  label: ReactNode;
  highlight?: Span;
  children: ReactNode;
}) {
  const time = useSceneTime();
  const [from, to] = highlight ?? [0, 0];
  const marked = highlight ? progress(time, from, from + 0.25) - progress(time, to, to + 0.3) : 0;
  return (
    <div className="flex gap-2">
      <span className="w-14 shrink-0 truncate text-slate-400 tabular-nums">{label}</span>
      <span
        className="-mx-1 min-w-0 self-start rounded-sm px-1"
        style={{ backgroundColor: `rgb(253 224 71 / ${0.55 * marked})` }}
      >
        {children}
      </span>
    </div>
  );
}

const LOOK_SECONDS = 1.2;

/** A wrong word that is seen, struck out and put right. */
export function Swap({ at, from, to }: { at: number; from: string; to: string }) {
  const time = useSceneTime();
  if (time >= at) {
    const fresh = 1 - progress(time, at, at + 1);
    return (
      <span className="rounded-sm" style={{ backgroundColor: `rgb(134 239 172 / ${fresh})` }}>
        {to}
      </span>
    );
  }
  const seenAt = at - LOOK_SECONDS;
  const marked = progress(time, seenAt, seenAt + 0.3);
  return (
    <span
      className={cn('rounded-sm', time >= seenAt && 'line-through')}
      style={{ backgroundColor: `rgb(252 165 165 / ${0.7 * marked})` }}
    >
      {from}
    </span>
  );
}

/** A sentence in which "{M}" stands for the misheard word. */
export function Misheard({ text, at }: { text: string; at: number }) {
  const { t } = useTranslation('agentAppsTour');
  const [before, after] = text.split('{M}');
  return (
    <>
      {before}
      <Swap at={at} from={t('wrong')} to={t('right')} />
      {after}
    </>
  );
}
