/** How every model tells that its caller has stopped it, and not that something went wrong. */
export function createAbortError(): Error {
  return new DOMException('The operation was aborted.', 'AbortError');
}

export const isAbortError = (error: unknown) => error instanceof Error && error.name === 'AbortError';

export function throwIfAborted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw createAbortError();
}
