import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';

/** Lets what is new come from below, and what has gone leave upwards; it lies over the others until it has. */
export function Passing<Item extends { id: string }>({
  items,
  children,
}: {
  items: readonly Item[];
  children: (item: Item) => ReactNode;
}) {
  const shown = useRef(items);
  const [leaving, setLeaving] = useState<readonly Item[]>([]);
  useLayoutEffect(() => {
    const gone = shown.current.filter(({ id }) => !items.some((item) => item.id === id));
    shown.current = items;
    if (gone.length > 0) setLeaving((others) => [...others, ...gone]);
  }, [items]);
  return (
    <>
      {leaving.map((item) => (
        <div
          key={`leaving ${item.id}`}
          className="passing-out"
          aria-hidden
          onAnimationEnd={() => setLeaving((all) => all.filter((one) => one !== item))}
        >
          {children(item)}
        </div>
      ))}
      {items.map((item) => (
        <div key={item.id} className="passing-in">
          {children(item)}
        </div>
      ))}
    </>
  );
}
