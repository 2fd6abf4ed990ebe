/** Which failures of a service go away by themselves. They come as texts, from servers of all kinds. */

/** What a failure says, with its code and whatever lies behind it: "fetch failed" alone tells nothing. */
function textsOf(error: unknown): string {
  const texts: string[] = [];
  let one = error;
  while (one instanceof Error && texts.length < 10) {
    const { code } = one as NodeJS.ErrnoException;
    texts.push(one.message, typeof code === 'string' ? code : '');
    one = one.cause;
  }
  return texts.join('\n');
}

const STATUS = String.raw`(?:HTTP|status(?: code)?|failed:|\()[\s:]*`;

/** The service never began with it. The cloud refuses a session that lasts only while it can't be renewed. */
const NOT_SENT = new RegExp(
  String.raw`ECONNREFUSED|ENOTFOUND|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH|CONNECT_TIMEOUT|${STATUS}(?:429|503)\b|too many requests|rate limit|ratelimited|Slack [\w. ]+ failed: 401`,
  'i',
);
const PASSING = new RegExp(
  String.raw`timed? ?out|took longer than|did not respond|network|fetch failed|terminated|socket hang up|other side closed|ECONN|EPIPE|UND_ERR|${STATUS}(?:408|5\d\d)\b|SERVER_ERROR|internal.server.error|bad gateway|service.unavailable|Slack error (?:internal|fatal)_error`,
  'i',
);

export const wasNotSent = (error: unknown): boolean => NOT_SENT.test(textsOf(error));
export const isPassingFailure = (error: unknown): boolean =>
  wasNotSent(error) || PASSING.test(textsOf(error));
