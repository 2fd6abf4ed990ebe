import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import type { JsonValue } from '#shared/automations/program.ts';
import { REFERENCE, rootOf } from '#shared/automations/references.ts';
import { useFlow } from '../flow.ts';
import { chipName, readable } from './value-names.ts';

/** A value as it is, with a small chip for each thing that a run puts in. */
export function ValueView({ value }: { value: JsonValue }) {
  const t = useTextLookup('common');
  const { names, steps, setHovered } = useFlow();
  if (typeof value !== 'string') return <span className="truncate">{readable(value, names, t)}</span>;
  // Every second piece is a reference, as the pattern has one group.
  const pieces = value.split(REFERENCE);
  return (
    <span className="wrap-anywhere min-w-0 whitespace-pre-wrap">
      {pieces.map((piece, index) => {
        if (index % 2 === 0) return piece;
        const maker = steps.has(rootOf(piece)) ? rootOf(piece) : undefined;
        return (
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: the same one may come twice
            key={index}
            className="rounded-full border bg-background px-1.5 text-xs"
            onPointerEnter={() => maker && setHovered(maker)}
            onPointerLeave={() => setHovered(undefined)}
          >
            {chipName(piece, names, t)}
          </span>
        );
      })}
    </span>
  );
}
