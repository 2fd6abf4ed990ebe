/*
 * Draws the two windows of a scene and the rows in the chat that tell of calls to Orvo. Both
 * windows are built on `Win`, which turns one number, the focus, into stacking, colour and size.
 * `OrvoWin` and `ChatWin` get that number from the scene's time and the same span, one as it is
 * and the other subtracted from 1, so they trade places. Nothing is remembered between frames: the
 * look follows from the current time alone.
 */
import { SquareTerminal } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { OrvoAppIcon } from '#renderer/kit/orvo-app-icon.tsx';
import { AgentAppLogo } from '#renderer/settings/agent-apps/agent-app-logo.tsx';
import { focusBetween, progress, type Span, useSceneTime } from './scene-time.ts';
import { Appearing, Typed } from './words.tsx';

/** A window on a desktop. `focus` says how far it is in front, from 0 to 1. */
function Win({
  title,
  logo,
  focus,
  opacity,
  className,
  children,
}: {
  title: string;
  logo: ReactNode;
  focus: number;
  /**
   * Left out by `OrvoWin`, which is then fully opaque from the start.
   */
  opacity?: number;
  /**
   * Has to bring place and size, as the window is positioned absolutely and sets neither itself.
   */
  className: string;
  children: ReactNode;
}) {
  // At focus 0 the window has brightness 0.9, saturation 0.8 and scale 0.985; at 1 all three are
  // 1. These glide, but the stacking flips at 0.5. At exactly 0.5 both windows of a pair get
  // z-index 2, and the one rendered later lies on top.
  return (
    <div
      className={cn(
        'absolute flex flex-col overflow-hidden rounded-lg bg-white shadow-[0_8px_28px_-6px_rgb(15_40_80/0.3)] ring-1 ring-slate-900/10',
        className,
      )}
      style={{
        zIndex: focus >= 0.5 ? 2 : 1,
        opacity,
        filter: `brightness(${0.9 + 0.1 * focus}) saturate(${0.8 + 0.2 * focus})`,
        transform: `scale(${0.985 + 0.015 * focus})`,
      }}
    >
      <div className="flex h-6 shrink-0 items-center gap-1.5 border-slate-200 border-b bg-slate-50 px-2.5 font-medium text-[11px]">
        <span className="size-1.5 rounded-full bg-slate-300" />
        <span className="size-1.5 rounded-full bg-slate-300" />
        <span className="mr-1.5 size-1.5 rounded-full bg-slate-300" />
        {logo}
        {title}
      </div>
      {children}
    </div>
  );
}

/** Orvo with a note's transcript; in front during `front`. */
export function OrvoWin({
  front,
  heading,
  notes,
  subtitle,
  moreTabs,
  children,
}: {
  front: Span;
  heading: string;
  /** Their titles. The first one is open. */
  notes: readonly string[];
  subtitle: string;
  /**
   * Goes into the same flex row as the two tabs, so an automatic left margin pushes it to the
   * right edge.
   */
  moreTabs?: ReactNode;
  children: ReactNode;
}) {
  const { t } = useTranslation('agentAppsTour');
  const time = useSceneTime();
  // Asks only for the start of the span, so the note stays selected after the window has gone
  // back.
  const isOpen = time >= front[0];
  // The titles double as React keys, so they must differ within one list. The first also serves as
  // the heading of the open note, and the transcript below it is there from the beginning, even
  // before the note is marked in the list.
  return (
    <Win
      title="Orvo"
      logo={<OrvoAppIcon className="size-3" />}
      focus={focusBetween(time, front)}
      className="top-4 left-4 h-[292px] w-[418px]"
    >
      <div className="flex min-h-0 flex-1">
        <div className="w-26 shrink-0 border-slate-200 border-r bg-slate-50/60 p-2 text-[10px]">
          <p className="truncate px-1 text-slate-400">{heading}</p>
          {notes.map((title, index) => (
            <p
              key={title}
              className={cn('mt-1 truncate rounded-sm px-1 py-0.5', index === 0 && isOpen && 'bg-slate-200')}
            >
              {title}
            </p>
          ))}
        </div>
        <div className="min-w-0 flex-1 px-3 py-2.5">
          <p className="truncate font-semibold text-sm leading-tight">{notes[0]}</p>
          <p className="truncate text-[10px] text-slate-400">{subtitle}</p>
          <div className="mt-1.5 mb-2 flex items-center gap-3 border-slate-200 border-b text-[10px] text-slate-400">
            <span className="pb-1">{t('summary')}</span>
            <span className="border-slate-700 border-b pb-1 text-slate-800">{t('transcript')}</span>
            {moreTabs}
          </div>
          <div className="grid gap-1.5 text-[11px] leading-snug">{children}</div>
        </div>
      </div>
    </Win>
  );
}

/**
 * The logo names a choice of `AgentAppLogo`, which need not match the key: ChatGPT is drawn with
 * that of `codex`.
 */
const CHAT_APPS = {
  claude: { title: 'Claude', logo: 'claude' },
  chatgpt: { title: 'ChatGPT', logo: 'codex' },
} as const;

/** The AI app that is asked; behind Orvo's window while that is in front. */
export function ChatWin({
  app,
  orvoFront,
  ask,
  askedBy,
  children,
}: {
  app: keyof typeof CHAT_APPS;
  orvoFront: Span;
  ask: string;
  /**
   * A point in time, not a duration, and it must lie after `ASK_FROM`: 2.2 means that the question
   * is typed from 0.6 to 2.2, in 1.6 seconds.
   */
  askedBy: number;
  children: ReactNode;
}) {
  const time = useSceneTime();
  const { title, logo } = CHAT_APPS[app];
  // The window fades in from 0.2 to 0.5, and the bubble of the question from 0.5 to 0.6, so both
  // are there when the first letter comes. The bubble has its full size at once, because the
  // unwritten text already takes up room.
  return (
    <Win
      title={title}
      logo={<AgentAppLogo choice={logo} className="size-3" />}
      focus={1 - focusBetween(time, orvoFront)}
      opacity={progress(time, 0.2, 0.5)}
      className="top-9 right-4 h-[292px] w-[282px]"
    >
      <div className="grid grid-cols-1 content-start gap-2 p-3 text-[11px] leading-snug">
        <p
          className="ml-6 justify-self-end rounded-xl rounded-br-sm bg-slate-100 px-2.5 py-1.5"
          style={{ opacity: progress(time, ASK_FROM - 0.1, ASK_FROM) }}
        >
          <Typed span={[ASK_FROM, askedBy]} text={ask} caret />
        </p>
        {children}
      </div>
    </Win>
  );
}

/**
 * Read only when `ChatWin` renders, by which time the module has been evaluated, so it may stand
 * below it.
 */
const ASK_FROM = 0.6;

/** Says under a question which of Orvo's operations the app has called. */
export function UsedOrvo({ at, call }: { at: number; call: string }) {
  // A long call is cut off at the end to keep the row on one line.
  return (
    <Appearing at={at} className="flex items-center gap-1 text-[10px] text-slate-500">
      <OrvoAppIcon className="size-3 shrink-0" />
      <span className="truncate">Used Orvo · {call}</span>
    </Appearing>
  );
}

/** A run of Orvo's command-line tool. */
export function Command({ at, line }: { at: number; line: string }) {
  // Unlike the row above, a long command wraps, at any letter if need be, so that the whole of it
  // can be read.
  return (
    <Appearing
      at={at}
      className="flex items-start gap-1 rounded-md bg-slate-100 px-1.5 py-1 font-mono text-[9px] text-slate-600"
    >
      <SquareTerminal className="mt-px size-2.5 shrink-0" />
      <span className="min-w-0 break-all">{line}</span>
    </Appearing>
  );
}
