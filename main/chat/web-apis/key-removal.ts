/** Shorter pieces stand in too many words to be taken out of everything. */
const MIN_LENGTH = 6;
const REMOVED = '[API key removed]';

/**
 * Takes a key out of what its service has answered: some repeat the request, or the header that they refuse. Letters may
 * come escaped, as addresses, JSON and pages have them, and the whole as a part of something in Base64.
 */
export function createKeyRemoval(key: string): (text: string) => string {
  const password = key.includes(':') ? key.slice(key.indexOf(':') + 1) : '';
  const forms = [key, password, ...[0, 1, 2].map((place) => inBase64(key, place))];
  const pattern = forms
    .filter(({ length }) => length >= MIN_LENGTH)
    .map((form) => [...form].map(escapedForms).join(''))
    .join('|');
  if (pattern === '') return (text) => text;
  const expression = new RegExp(pattern, 'gi');
  return (text) => text.replace(expression, REMOVED);
}

/** The letters that are the same whatever stands around the key; `place` is where it begins, counted from a group of three bytes. */
function inBase64(key: string, place: number): string {
  const bytes = Buffer.concat([Buffer.alloc(place), Buffer.from(key)]);
  return bytes.toString('base64').slice(Math.ceil((place * 4) / 3), Math.floor((bytes.length * 4) / 3));
}

function escapedForms(letter: string): string {
  const code = letter.charCodeAt(0);
  const hex = code.toString(16).padStart(2, '0');
  const forms = [
    `\\\\?${RegExp.escape(letter)}`,
    `%${hex}`,
    `\\\\u00${hex}`,
    `&#(?:0*${code}|x0*${hex});`,
    // Forms write spaces so, and Base64 in addresses has other signs.
    ...(letter === ' ' || letter === '+' ? ['[-+]'] : []),
    ...(letter === '/' ? ['_'] : []),
    ...(NAMED[letter] ?? []),
  ];
  return `(?:${forms.join('|')})`;
}

const NAMED: Readonly<Record<string, string[]>> = {
  '&': ['&amp;'],
  '"': ['&quot;'],
  "'": ['&apos;'],
  '<': ['&lt;'],
  '>': ['&gt;'],
};
