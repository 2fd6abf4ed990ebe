import {
  type Context,
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from 'react';

/**
 * Something that holds much and changes often, such as all notes of an account. Whoever takes a part of it is drawn
 * again only when that part becomes another one.
 */
export type Parts<Whole> = Context<Source<Whole> | undefined>;

interface Source<Whole> {
  latest: Whole;
  readonly listeners: Set<() => void>;
}

export function createParts<Whole>(): Parts<Whole> {
  return createContext<Source<Whole> | undefined>(undefined);
}

export function PartsProvider<Whole>({
  parts: Parts,
  whole,
  children,
}: {
  parts: Parts<Whole>;
  whole: Whole;
  children: ReactNode;
}) {
  const [source] = useState<Source<Whole>>(() => ({ latest: whole, listeners: new Set() }));
  useLayoutEffect(() => {
    source.latest = whole;
    for (const listener of source.listeners) listener();
  }, [source, whole]);
  return <Parts.Provider value={source}>{children}</Parts.Provider>;
}

/** A part is a plain value, or an object that stays the same while it says the same. */
export function usePart<Whole, Part>(parts: Parts<Whole>, select: (whole: Whole) => Part): Part {
  const source = useContext(parts);
  if (!source) throw new Error('There is nothing around it to take a part of');
  const subscribe = useCallback(
    (listener: () => void) => {
      source.listeners.add(listener);
      return () => source.listeners.delete(listener);
    },
    [source],
  );
  return useSyncExternalStore(subscribe, () => select(source.latest));
}
