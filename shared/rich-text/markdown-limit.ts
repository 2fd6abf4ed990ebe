import type { Nodes, Root } from 'mdast';
import { fromMarkdown, type Options } from 'mdast-util-from-markdown';
import { EditMap } from 'micromark-util-edit-map';
import type { Construct, Effects, Event, Extension, TokenizeContext } from 'micromark-util-types';

/**
 * What the parser may do for one text, counted in letters read and marks compared: so the same text is always read the same
 * way, on a busy computer, too. An ordinary one of 100 KB takes a tenth of them; all of them take about a second.
 */
const MOST_STEPS = 8_000_000;
/** Longer texts may take longer. */
const LONG_TEXT = 100_000;
/** Also when all of that is used up, a section is read that takes no more for each letter: one alone must not cost the others. */
const STEPS_FOR_A_LETTER = 50;
/** So many parsed pieces are moved in the time of one step. */
const MOVED_IN_A_STEP = 32;
/** A mark whose inside is looked through again takes longer for each piece in it. */
const STEPS_FOR_A_PIECE = 4;
/** For each line, by the square of how many lists and quotes are open. */
const STEPS_FOR_A_CONTAINER = 20;
/** Lists and quotes in each other; what is deeper takes long only after it was read. */
const MOST_CONTAINERS = 100;
const CONTAINERS = new Set(['listOrdered', 'listUnordered', 'blockQuote']);
/** Marks, links and quotes in each other: whoever walks through the text calls himself for each. */
const MOST_LEVELS = 300;
/** In one paragraph. Some are joined at its end, without a step that could be counted. */
const MOST_SIGNS = 10_000;
/** More at once don't fit into one call. */
const MOST_PARAMETERS = 10_000;

const consumeByCopying = EditMap.prototype.consume;
/**
 * The parser copies all that it has read for each heading with a line below it and for each list that ends: long lists took
 * seconds. Moving the pieces behind the change takes a hundredth of that.
 */
EditMap.prototype.consume = function (events) {
  if (this.map.some(([, , added]) => added.length > MOST_PARAMETERS) || this.map.length > 10) {
    return consumeByCopying.call(this, events);
  }
  for (const [at, removed, added] of this.map.sort(([one], [other]) => other - one))
    events.splice(at, removed, ...added);
  this.map.length = 0;
  this.index.clear();
};

class MarkdownLimitError extends Error {
  override readonly name = 'MarkdownLimitError';
}

/** What is left of the steps for a text that is read in sections. */
export class Steps {
  #left: number;

  constructor(markdown: string) {
    this.#left = MOST_STEPS * Math.max(1, markdown.length / LONG_TEXT);
  }

  /** Counts the steps for a section, and ends its reading when there are too many. */
  forSection(section: string): (steps: number) => void {
    let own = section.length * STEPS_FOR_A_LETTER;
    return (steps) => {
      this.#left -= steps;
      own -= steps;
      if (this.#left < 0 && own < 0) throw new MarkdownLimitError('The markdown takes too long to read');
    };
  }
}

/**
 * Reads what the parser can read in about a second. It needs minutes for some texts of a few thousand letters, and can't be
 * stopped from outside.
 */
export function parseMarkdown(markdown: string, options: Options, steps = new Steps(markdown)): Root {
  const extensions = [...(options.extensions ?? []), markdownLimit(steps.forSection(markdown))];
  const tree = fromMarkdown(markdown, { ...options, extensions });
  if (isDeep(tree)) throw new MarkdownLimitError('The markdown is too deep');
  return tree;
}

/** An extension by which the parser counts its steps: signs that it tries, and that never are there. */
function markdownLimit(count: (steps: number) => void): Extension {
  const counted = new WeakSet<Effects>();
  /** The parser goes back to where a sign began that has no end, and reads the rest of the text for each. */
  const countLetters = (effects: Effects) => {
    if (counted.has(effects)) return;
    counted.add(effects);
    const { consume } = effects;
    effects.consume = (code) => {
      count(1);
      consume(code);
    };
  };
  const depth = new ContainerDepth(count);
  const containers: Construct = {
    // Else the parser takes it for the block that it is in.
    partial: true,
    tokenize(_effects, _ok, nok) {
      const open = depth.of(this.events);
      if (open > MOST_CONTAINERS) throw new MarkdownLimitError('The markdown is too deep');
      // Each line goes through all that are open, and the parser notes all of them for each.
      count(open * open * STEPS_FOR_A_CONTAINER);
      return nok;
    },
  };
  const lines: Construct = {
    partial: true,
    tokenize(effects, _ok, nok) {
      countLetters(effects);
      // For a heading with a line below it all pieces behind it were moved.
      const isBelowHeading = this.events.slice(-5).some(([, { type }]) => type === 'setextHeading');
      if (isBelowHeading) count(this.events.length / MOVED_IN_A_STEP);
      return nok;
    },
  };
  const signs = new WeakMap<TokenizeContext, number>();
  const marks: Construct = {
    partial: true,
    tokenize(effects, _ok, nok) {
      countLetters(effects);
      const tried = signs.get(this) ?? 0;
      signs.set(this, tried + 1);
      if (tried > MOST_SIGNS) throw new MarkdownLimitError('The markdown has too many signs');
      if (tried === 0) {
        // Marks such as `*` are paired after all letters were read, with a look at the source of each.
        const { sliceSerialize } = this;
        this.sliceSerialize = (...parameters) => {
          count(1);
          return sliceSerialize(...parameters);
        };
      }
      return nok;
    },
    // For each pair of marks, with what stands between them.
    resolveAll(events) {
      count(events.length * STEPS_FOR_A_PIECE);
      return events;
    },
  };
  return {
    document: { ...triedAt('*+->0123456789', containers), null: containers },
    flow: { null: lines },
    text: triedAt('!$&*<[\\]_`~', marks),
    insideSpan: { null: [marks] },
  };
}

const triedAt = (signs: string, construct: Construct) =>
  Object.fromEntries([...signs].map((sign) => [sign.charCodeAt(0), construct]));

/** How many lists and quotes are open, counted on from line to line. */
class ContainerDepth {
  readonly #count: (steps: number) => void;
  #depth = 0;
  #counted = 0;

  constructor(count: (steps: number) => void) {
    this.#count = count;
  }

  of(events: readonly Event[]): number {
    this.#read(events);
    if (this.#depth > MOST_CONTAINERS) {
      // The parser has put some ends in between later.
      this.#depth = 0;
      this.#counted = 0;
      this.#read(events);
    }
    return this.#depth;
  }

  #read(events: readonly Event[]): void {
    for (; this.#counted < events.length; this.#counted++) {
      const [kind, { type }] = events[this.#counted] as Event;
      if (!CONTAINERS.has(type)) continue;
      this.#depth += kind === 'enter' ? 1 : -1;
      // At the end of each, all pieces behind it were moved.
      if (kind === 'exit') this.#count(events.length / MOVED_IN_A_STEP / 4);
    }
  }
}

function isDeep(tree: Root): boolean {
  let level: Nodes[] = [tree];
  for (let depth = 0; level.length > 0; depth++) {
    if (depth > MOST_LEVELS) return true;
    level = level.flatMap((node): Nodes[] => ('children' in node ? node.children : []));
  }
  return false;
}
