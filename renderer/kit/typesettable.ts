/** Longer formulas, with all that their definitions add, hold the window up. */
const MOST_SIGNS = 10_000;

/** For the typesetter, in multiples of a letter's width: nothing that a formula draws is larger. */
export const LARGEST_SIZE = 50;

const SIGN = /\\(?:[a-zA-Z@]+|[\s\S])|#+\d|[\s\S]/g;
const DEFINITION = /^\\(?:[gex]?def|let|futurelet|(?:re)?newcommand|providecommand)$/;

/**
 * Whether a formula can be typeset in a moment. Definitions may grow without end: one that writes its argument twice does so
 * with each use inside another.
 */
export function isTypesettable(formula: string): boolean {
  if (formula.length > MOST_SIGNS) return false;
  const signs = formula.match(SIGN) ?? [];
  const bodies = readDefinitions(signs);
  if (!bodies) return false;
  const sizes = new Map<string, number>();
  const sizeOf = (sign: string): number => {
    const body = bodies.get(sign);
    if (!body) return 1;
    const known = sizes.get(sign);
    if (known !== undefined) return known;
    // Until it is known: one that leads back to itself has no end.
    sizes.set(sign, Number.POSITIVE_INFINITY);
    const size = sum(body);
    sizes.set(sign, size);
    return size;
  };
  const sum = (list: readonly string[]) => list.reduce((size, sign) => size + sizeOf(sign), 1);
  try {
    return sum(signs) <= MOST_SIGNS;
  } catch {
    // Thousands of definitions, each with the next one in it.
    return false;
  }
}

/** What each defined sign stands for; nothing when one writes an argument twice. */
function readDefinitions(signs: readonly string[]): Map<string, string[]> | undefined {
  const bodies = new Map<string, string[]>();
  for (const [index, sign] of signs.entries()) {
    if (!DEFINITION.test(sign)) continue;
    let at = index + 1;
    const skipBlanks = () => {
      while (/^[\s{]$/.test(signs[at] ?? '')) at++;
    };
    skipBlanks();
    const name = signs[at++] ?? '';
    const body: string[] = [];
    if (/let$/.test(sign)) {
      body.push(...signs.slice(at, at + 4).filter((one) => !/^[\s=]$/.test(one)));
    } else {
      if (signs[at] === '}') at++;
      while (at < signs.length && signs[at] !== '{') at++;
      let depth = 0;
      do {
        const next = signs[at++] ?? '}';
        if (next === '{') depth++;
        else if (next === '}') depth--;
        else body.push(next);
      } while (depth > 0 && at < signs.length);
    }
    const parameters = body.filter((one) => /^#+\d$/.test(one));
    if (new Set(parameters).size < parameters.length) return undefined;
    // Of several the one in force depends on the place: all of them count.
    bodies.set(name, [...(bodies.get(name) ?? []), ...body]);
  }
  return bodies;
}
