/** Whoever ends a run doesn't wait for a service that hangs. */
export async function orHalted<T>(signal: AbortSignal, work: () => Promise<T>): Promise<T> {
  signal.throwIfAborted();
  const halted = Promise.withResolvers<never>();
  const halt = () => halted.reject(signal.reason);
  signal.addEventListener('abort', halt);
  try {
    return await Promise.race([work(), halted.promise]);
  } finally {
    signal.removeEventListener('abort', halt);
  }
}
