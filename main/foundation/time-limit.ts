/** Waits for `work`, but no longer than this; false when it was not done by then. */
export async function withTimeLimit(work: Promise<unknown>, milliseconds: number): Promise<boolean> {
  let timer: NodeJS.Timeout | undefined;
  const timeout = new Promise<false>((resolve) => {
    timer = setTimeout(() => resolve(false), milliseconds);
  });
  try {
    return await Promise.race([work.then(() => true), timeout]);
  } finally {
    clearTimeout(timer);
  }
}

/**
 * Waits until `operation` has come to an end, well or badly, but no longer than this. What it does goes on either
 * way: the time limit frees the caller and cancels nothing.
 */
export async function settleWithTimeout(
  operation: PromiseLike<unknown>,
  timeoutMs: number,
): Promise<'settled' | 'timed-out'> {
  const settled = Promise.resolve(operation).catch(() => {});
  return (await withTimeLimit(settled, timeoutMs)) ? 'settled' : 'timed-out';
}
