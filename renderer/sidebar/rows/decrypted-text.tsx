/*
 * Draws a text one span per character and can play a scramble over it, started by the pointer, by
 * scrolling into view, or by both. Starting only sets a running flag; an effect then ticks on an
 * interval and stores the scrambled letters in state. When the run settles, that state becomes
 * null and the real text shows again.
 */
import { type ComponentProps, useEffect, useMemo, useRef, useState } from 'react';
import { cn } from '#renderer/kit/class-names.ts';
import { nextRevealedPosition, type RevealDirection, scramble } from './scramble.ts';

/**
 * Shared by all instances as the starting set, so it must not be changed; the run makes a copy for
 * each added position.
 */
const NONE: ReadonlySet<number> = new Set();

/** The share of the element that has to be in view to set the effect off. */
const VIEW_THRESHOLD = 0.1;

const SCRAMBLE_CHARACTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz!@#$%^&*()_+';

/** Shows a text scrambled first, which then settles: all at once, or character by character. */
export function DecryptedText({
  text,
  speed = 50,
  maxIterations = 10,
  sequential = false,
  revealDirection = 'start',
  useOriginalCharsOnly = false,
  characters = SCRAMBLE_CHARACTERS,
  className = '',
  parentClassName = '',
  encryptedClassName = '',
  animateOn = 'hover',
  ...props
}: Omit<ComponentProps<'span'>, 'children'> & {
  text: string;
  /** Milliseconds between two steps. */
  speed?: number;
  /** Steps of a run that settles all at once. */
  maxIterations?: number;
  /**
   * Settles one character per step instead of all at once, and `maxIterations` is then not used.
   */
  sequential?: boolean;
  /**
   * Read only when `sequential` is set.
   */
  revealDirection?: RevealDirection;
  /**
   * Takes precedence over `characters`.
   */
  useOriginalCharsOnly?: boolean;
  characters?: string;
  parentClassName?: string;
  /**
   * For characters still scrambled; `className` goes to the settled ones, not to the outer
   * element.
   */
  encryptedClassName?: string;
  animateOn?: 'hover' | 'view' | 'both';
}) {
  // Spreading splits by code point, so an emoji made of a surrogate pair stays one letter where
  // indexing would cut it in two.
  const letters = useMemo(() => [...text], [text]);
  const element = useRef<HTMLSpanElement>(null);
  const [isRunning, setIsRunning] = useState(false);
  /** What shows instead of the text while it is scrambled. */
  const [shown, setShown] = useState<{ letters: string[]; revealed: ReadonlySet<number> } | null>(null);
  const revealed = useRef(NONE);

  // Timing with a speed of 50: at once, 10 iterations end after 10 ticks, about 500 ms. In
  // sequence, 5 letters take 5 ticks to reveal and a sixth to settle, about 300 ms.
  useEffect(() => {
    if (!isRunning) {
      revealed.current = NONE;
      setShown(null);
      return;
    }
    setShown((before) => before ?? { letters, revealed: revealed.current });
    const pool = useOriginalCharsOnly ? 'own' : characters;
    let steps = 0;
    const timer = setInterval(() => {
      if (sequential) {
        if (revealed.current.size >= letters.length) return settle();
        const next = nextRevealedPosition(letters.length, revealed.current, revealDirection);
        // A new set each time, since the previous one is also held in state.
        revealed.current = new Set(revealed.current).add(next);
      }
      setShown({ letters: scramble(letters, revealed.current, pool), revealed: revealed.current });
      if (!sequential && ++steps >= maxIterations) settle();
    }, speed);
    // Declared after the interval that uses it, which works because the first tick comes later.
    // `isRunning` stays true, so hovering starts again only after the pointer has left.
    const settle = () => {
      clearInterval(timer);
      setShown(null);
    };
    return () => clearInterval(timer);
  }, [
    isRunning,
    letters,
    speed,
    maxIterations,
    sequential,
    revealDirection,
    characters,
    useOriginalCharsOnly,
  ]);

  const startsInView = animateOn !== 'hover';
  const wasSeen = useRef(false);
  useEffect(() => {
    if (!startsInView || wasSeen.current || !element.current) return;
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some((entry) => entry.isIntersecting)) return;
        // Kept in a ref so that scrolling away and back doesn't start the effect a second time.
        wasSeen.current = true;
        observer.disconnect();
        setIsRunning(true);
      },
      { threshold: VIEW_THRESHOLD },
    );
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [startsInView]);

  // With 'both', leaving with the pointer also stops a run that scrolling into view began.
  // Handlers of the same name in `props` replace these, being spread later.
  const hover =
    animateOn === 'view'
      ? {}
      : { onMouseEnter: () => setIsRunning(true), onMouseLeave: () => setIsRunning(false) };
  const drawn = shown?.letters ?? letters;
  return (
    <span ref={element} className={cn('inline-block whitespace-pre', parentClassName)} {...hover} {...props}>
      <span className="sr-only">{drawn.join('')}</span>
      <span aria-hidden>
        {drawn.map((letter, position) => (
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: a character is its place
            key={position}
            className={!shown || shown.revealed.has(position) ? className : encryptedClassName}
          >
            {letter}
          </span>
        ))}
      </span>
    </span>
  );
}
