const VALUE_BYTES = 8;
const CONTAINER_OVERHEAD_BYTES = 32;
const ENTRY_OVERHEAD_BYTES = 8;

/**
 * About how much a value takes when it is copied from the core to a window. Stops counting as soon as it is more than
 * `stopAfterBytes`, and answers what it had by then.
 */
export function estimateStructuredCloneBytes(
  value: unknown,
  stopAfterBytes = Number.POSITIVE_INFINITY,
): number {
  const seen = new Set<object>();
  let total = 0;
  /** False once the limit is passed. */
  const add = (bytes: number) => {
    total += bytes;
    return total <= stopAfterBytes;
  };
  const addAll = (values: Iterable<unknown>) => {
    for (const one of values) if (!visit(one)) return false;
    return true;
  };

  function visit(one: unknown): boolean {
    if (typeof one === 'string') return add(textBytes(one));
    if (typeof one !== 'object' || one === null || seen.has(one)) return add(VALUE_BYTES);
    seen.add(one);
    if (one instanceof ArrayBuffer || ArrayBuffer.isView(one)) {
      return add(CONTAINER_OVERHEAD_BYTES + one.byteLength);
    }
    if (!add(CONTAINER_OVERHEAD_BYTES)) return false;
    if (Array.isArray(one)) return add(ENTRY_OVERHEAD_BYTES * one.length) && addAll(one);
    if (one instanceof Map) return add(ENTRY_OVERHEAD_BYTES * one.size) && addAll([...one].flat());
    if (one instanceof Set) return add(ENTRY_OVERHEAD_BYTES * one.size) && addAll(one);
    for (const [name, member] of Object.entries(one)) {
      if (!add(textBytes(name)) || !visit(member)) return false;
    }
    return true;
  }

  visit(value);
  return total;
}

const textBytes = (text: string) => VALUE_BYTES + 2 * text.length;
