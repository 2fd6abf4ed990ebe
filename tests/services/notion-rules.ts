/*
 * Judges blocks by fixed rules and gives the first fault as a short text, or undefined when there
 * is none. `findNotionFault` and `faultOf` call each other to go down through nested blocks,
 * counting the depth. `faultOf` looks at the type and the body it calls for, then `faultOfValues`
 * walks the whole body for lengths and links. Nothing is kept between calls, and the blocks stay
 * unchanged.
 */
import { isPlainObject } from '#shared/plain-object.ts';

/** What Notion refuses a page for, by the rules of its API. */

export type NotionBlockInput = Readonly<Record<string, unknown>>;

const WITH_TEXT =
  'paragraph heading_1 heading_2 heading_3 heading_4 bulleted_list_item numbered_list_item to_do toggle quote callout code'.split(
    ' ',
  );
const OTHERS = 'divider table_of_contents equation image bookmark table table_row'.split(' ');
const WITH_CHILDREN =
  'paragraph bulleted_list_item numbered_list_item to_do toggle quote callout table'.split(' ');
const LANGUAGES =
  'abap,abc,agda,arduino,ascii art,assembly,bash,basic,bnf,c,c#,c++,clojure,coffeescript,coq,css,dart,dhall,diff,docker,ebnf,elixir,elm,erlang,f#,flow,fortran,gherkin,glsl,go,graphql,groovy,haskell,hcl,html,idris,java,javascript,json,julia,kotlin,latex,less,lisp,livescript,llvm ir,lua,makefile,markdown,markup,matlab,mathematica,mermaid,nix,notion formula,objective-c,ocaml,pascal,perl,php,plain text,powershell,prolog,protobuf,purescript,python,r,racket,reason,ruby,rust,sass,scala,scheme,scss,shell,smalltalk,solidity,sql,swift,toml,typescript,vb.net,verilog,vhdl,visual basic,webassembly,xml,yaml,java/c/c++/c#'.split(
    ',',
  );
/**
 * Blocks at depth 0 and 1 may have children, one at depth 2 may not, so three levels are the most.
 */
const DEEPEST = 2;

/** The first one; a page's own blocks may be more than a hundred, for they are sent in pieces. */
export function findNotionFault(blocks: readonly unknown[], depth = 0): string | undefined {
  for (const block of blocks) {
    const fault = faultOf(block, depth);
    if (fault) return fault;
  }
  return undefined;
}

function faultOf(block: unknown, depth: number): string | undefined {
  if (!isPlainObject(block)) return 'no block';
  const { type } = block;
  if (typeof type !== 'string' || ![...WITH_TEXT, ...OTHERS].includes(type)) return `unknown block ${type}`;
  // The body stands under the name of the type, as in `{ type: 'quote', quote: { rich_text: [] }
  // }`.
  const body = block[type];
  if (!isPlainObject(body)) return `${type} without a body`;
  const { children } = body;
  if (WITH_TEXT.includes(type) && !Array.isArray(body.rich_text)) return `${type} without a text`;
  // A missing language becomes the text 'undefined', which isn't in the list, so it is refused
  // too.
  if (type === 'code' && !LANGUAGES.includes(String(body.language))) return `language ${body.language}`;
  if (type === 'equation' && !isFormula(body.expression)) return 'a formula that is too long';
  if (type === 'bookmark' && !isWebAddress(body.url)) return `link ${body.url}`;
  if (type === 'table' && !isTable(body)) return 'rows of another width than their table';
  if (children !== undefined) {
    // An empty `children` list counts as well: a heading with `children: []` is refused.
    if (!WITH_CHILDREN.includes(type)) return `${type} with children`;
    if (depth >= DEEPEST) return 'blocks that are nested too deeply';
  }
  // The values go first and reach into the children too, so a text too long in a nested block is
  // reported before that block's own type is judged.
  return faultOfValues(body) ?? findNotionFault((children as unknown[] | undefined) ?? [], depth + 1);
}

/** Texts, links and lists, wherever they stand in a block. */
function faultOfValues(value: unknown): string | undefined {
  if (Array.isArray(value) && value.length > 100) return `a list of ${value.length}`;
  if (isPlainObject(value)) {
    // 2000 characters pass, 2001 don't. A text cut through the middle of an emoji holds half a
    // surrogate pair and isn't well formed.
    if (typeof value.content === 'string' && (value.content.length > 2000 || !value.content.isWellFormed()))
      return 'a text that is too long or broken';
    if (typeof value.expression === 'string' && !isFormula(value.expression))
      return 'a formula that is too long';
    if (typeof value.url === 'string' && !isWebAddress(value.url)) return `link ${value.url}`;
  }
  for (const part of typeof value === 'object' && value !== null ? Object.values(value) : []) {
    const fault = faultOfValues(part);
    if (fault) return fault;
  }
  return undefined;
}

const isFormula = (text: unknown) => typeof text === 'string' && text !== '' && text.length <= 1000;

/**
 * `URL.parse` gives null for what it can't read instead of throwing, and the empty protocol then
 * fails the pattern, as 'mailto:' does.
 */
const isWebAddress = (url: unknown) =>
  typeof url === 'string' && url.length <= 2000 && /^https?:$/.test(URL.parse(url)?.protocol ?? '');

function isTable({ table_width: width, children }: Record<string, unknown>): boolean {
  // With a `table_width` of 2, rows of 2 and 3 cells fail. The comparison is strict, so a width of
  // '2' fails too.
  return (
    Array.isArray(children) &&
    children.length > 0 &&
    children.every(
      (row) => row.type === 'table_row' && row.table_row.cells.length === width && Number(width) > 0,
    )
  );
}
