import type { Nodes, Root } from 'mdast';
import { fromMarkdown, type Options } from 'mdast-util-from-markdown';
import type { Construct, Event, Extension, ParseContext, TokenizeContext } from 'micromark-util-types';

/** So long a window or the core may stand still for a text. One of 100 KB takes a tenth of it. */
const MARKDOWN_TIME_MS = 1000;
/** Lists and quotes in each other; what is deeper takes long only after it was read. */
const MOST_CONTAINERS = 100;
const CONTAINERS = new Set(['listOrdered', 'listUnordered', 'blockQuote']);
/** Marks, links and quotes in each other: whoever walks through the text calls himself for each. */
const MOST_LEVELS = 300;
/** In one paragraph. Some are joined at its end, without a look at the clock. */
const MOST_SIGNS = 10_000;

/** Also when all the time is used up, a section is read that takes no longer: one alone must not cost the others. */
const SECTION_MS = 300;

class MarkdownLimitError extends Error {
  override readonly name = 'MarkdownLimitError';
}

/** Tells how long the next section of a text may take. */
export function timeForSections(milliseconds = MARKDOWN_TIME_MS): () => number {
  const end = performance.now() + milliseconds;
  return () => Math.max(end - performance.now(), SECTION_MS);
}

/**
 * Reads what the parser can read in time. It needs minutes for some texts of a few thousand letters, and can't be
 * stopped from outside.
 */
export function parseMarkdown(markdown: string, options: Options, milliseconds: number): Root {
  const extensions = [...(options.extensions ?? []), markdownLimit(milliseconds)];
  const tree = fromMarkdown(markdown, { ...options, extensions });
  if (isDeep(tree)) throw new MarkdownLimitError('The markdown is too deep');
  return tree;
}

/**
 * An extension by which the parser looks at the clock: signs that it tries, and that never are there. The time runs from
 * the first of them on, for each text anew.
 */
export function markdownLimit(milliseconds = MARKDOWN_TIME_MS): Extension {
  const ends = new WeakMap<ParseContext, number>();
  const check = ({ parser }: TokenizeContext) => {
    const end = ends.get(parser);
    if (end === undefined) ends.set(parser, performance.now() + milliseconds);
    else if (performance.now() > end) throw new MarkdownLimitError('The markdown takes too long to read');
  };
  const depths = new WeakMap<ParseContext, ContainerDepth>();
  const containers: Construct = {
    // Else the parser takes it for the block that it is in.
    partial: true,
    tokenize(_effects, _ok, nok) {
      check(this);
      const depth = depths.get(this.parser) ?? new ContainerDepth();
      depths.set(this.parser, depth);
      if (depth.of(this.events) > MOST_CONTAINERS) throw new MarkdownLimitError('The markdown is too deep');
      return nok;
    },
  };
  const lines: Construct = {
    partial: true,
    tokenize(_effects, _ok, nok) {
      check(this);
      return nok;
    },
  };
  const signs = new WeakMap<TokenizeContext, number>();
  const marks: Construct = {
    partial: true,
    tokenize(_effects, _ok, nok) {
      check(this);
      const tried = signs.get(this) ?? 0;
      signs.set(this, tried + 1);
      if (tried > MOST_SIGNS) throw new MarkdownLimitError('The markdown has too many signs');
      if (tried === 0) {
        // Marks such as `*` are paired after all letters were read, with a look at the source of each.
        const { sliceSerialize } = this;
        this.sliceSerialize = (...parameters) => {
          check(this);
          return sliceSerialize(...parameters);
        };
      }
      return nok;
    },
    // For each pair of marks, with what stands between them.
    resolveAll(events, context) {
      check(context);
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
  #depth = 0;
  #counted = 0;

  of(events: readonly Event[]): number {
    this.#count(events);
    if (this.#depth > MOST_CONTAINERS) {
      // The parser has put some ends in between later.
      this.#depth = 0;
      this.#counted = 0;
      this.#count(events);
    }
    return this.#depth;
  }

  #count(events: readonly Event[]): void {
    for (; this.#counted < events.length; this.#counted++) {
      const [kind, { type }] = events[this.#counted] as Event;
      if (CONTAINERS.has(type)) this.#depth += kind === 'enter' ? 1 : -1;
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
