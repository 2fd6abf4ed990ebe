/**
 * A hotel's or a train's network answers in place of whoever was asked until its guest has signed in there. To be asked
 * only about services that never answer with a web page themselves.
 */
export function isLoginPage({ status, headers }: Response): boolean {
  return status === 511 || (status < 500 && headers.get('content-type')?.startsWith('text/html') === true);
}

/** Fails as `fetch` does without a connection, which is what there is: client libraries know that. */
export async function refuseLoginPage(reply: Response): Promise<Response> {
  if (!isLoginPage(reply)) return reply;
  await reply.body?.cancel();
  throw new TypeError('fetch failed', { cause: new Error('a login page answered') });
}
