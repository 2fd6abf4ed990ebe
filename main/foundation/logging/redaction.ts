const REDACTED = '[REDACTED]';

/** What an earlier rule has replaced must not be cut into by a later one. */
const NOT_YET = String.raw`(?!\[REDACTED)`;

const HEADER = /\b((?:set-cookie|cookie|proxy-authorization|authorization)[ \t]*:[ \t]*)[^\r\n]*/gi;
const PRIVATE_KEY =
  /-----BEGIN (?:[A-Z]+ )?PRIVATE KEY-----[\s\S]*?(?:-----END (?:[A-Z]+ )?PRIVATE KEY-----|$)/g;
// Looks back from the "://": a search from each letter on takes minutes in a long text without any.
const ADDRESS = /(?<=[a-z][a-z0-9+.-]*):\/\/([^\s<>"'`]+)/gi;
const LOGIN = new RegExp(String.raw`\b(Bearer|Basic)(\s+)${NOT_YET}[^\s"'\`,;}\]]+`, 'gi');
const TOKEN_SHAPES =
  /\b(?:eyJ[\w-]*\.[\w-]+\.[\w-]+|xox[baprs]-[\w-]+|gh[pousr]_\w+|github_pat_\w+|sk-[\w-]{12,})/g;

const SECRET_KEYS = [
  'access[_-]?token',
  'refresh[_-]?token',
  'id[_-]?token',
  'session[_-]?token',
  'secret[_-]?access[_-]?key',
  'access[_-]?key(?:[_-]?id)?',
  'api[_-]?key',
  'client[_-]?secret',
  'proxy-authorization',
  'authorization',
  'password',
  'passwd',
  'token',
  'secret',
  'code[_-]?verifier',
  'authorization[_-]?code',
  'otp',
  'set-cookie',
  'cookie',
].join('|');
const VALUE = String.raw`(?:"(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*'|[^\s,;}\]]+)`;
// Keys may stand in JSON that was itself put into a text, where their quotes have a backslash.
const PAIR = new RegExp(
  String.raw`(?<![a-z0-9])((?:${SECRET_KEYS})(?:\\?["'])?\s*[:=]\s*)${NOT_YET}${VALUE}`,
  'gi',
);
const ENCODED_PAIR =
  /((?:access_token|refresh_token|api_key|client_secret|code|token|password)(?:%22|%27)?(?:%3A|%3D)(?:%20|%22|%27|\+)*)(?:(?!%26|%22|%27)\S)+/gi;

/** Takes keys, tokens and passwords out of a text for the log. */
export function redactLogCredentials(text: string): string {
  return text
    .replace(HEADER, `$1${REDACTED}`)
    .replace(PRIVATE_KEY, '[REDACTED PRIVATE KEY]')
    .replace(ADDRESS, (_address, rest: string) => `://${withoutSecretParts(rest)}`)
    .replace(LOGIN, `$1$2${REDACTED}`)
    .replace(TOKEN_SHAPES, REDACTED)
    .replace(PAIR, `$1${REDACTED}`)
    .replace(ENCODED_PAIR, `$1${REDACTED}`);
}

/** Of an address after its scheme: who logs in there, and whatever follows "?" or "#". */
function withoutSecretParts(address: string): string {
  const query = address.search(/[?#]/);
  const place = query < 0 ? address : address.slice(0, query);
  const hostEnd = place.includes('/') ? place.indexOf('/') : place.length;
  const login = place.lastIndexOf('@', hostEnd - 1);
  const open = login < 0 ? place : `${REDACTED}${place.slice(login)}`;
  return query < 0 ? open : `${open}?${REDACTED}`;
}
