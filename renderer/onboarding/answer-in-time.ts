/** So long a dialog that can't be closed waits for an answer, which may need the network. */
export const PATIENCE_MS = 3000;

/** Fails when the answer takes too long; the request may still end by itself. */
export function answerInTime<T>(answer: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('No answer in time')), PATIENCE_MS);
    answer.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
