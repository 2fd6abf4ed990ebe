/**
 * Holds the list of languages a code block can be set to and translates between three ways of
 * naming them: the label shown, the value kept with the block, and names used elsewhere. The list
 * is built once from the labels, with a table for values that aren't the label in lower case.
 * Lookups run both ways: a stored value leads to a label, and a foreign name to a stored value.
 */
export interface CodeLanguage {
  label: string;
  /** The highlighter's name for it, kept with the block. */
  value: string;
}

/**
 * Split at a comma with a blank, so no label may contain these. The order matters where two labels
 * share a value, since the first one is found.
 */
const LABELS =
  'Auto, Plain Text, ABAP, Agda, Arduino, ASCII Art, Assembly, Bash, BASIC, BNF, C, C#, C++, Clojure, CoffeeScript, Coq, CSS, Dart, Dhall, Diff, Docker, EBNF, Elixir, Elm, Erlang, F#, Flow, Fortran, Gherkin, GLSL, Go, GraphQL, Groovy, Haskell, HCL, HTML, Idris, Java, JavaScript, JSON, Julia, Kotlin, LaTeX, Less, Lisp, LiveScript, LLVM IR, Lua, Makefile, Markdown, Markup, MATLAB, Mathematica, Mermaid, Nix, Notion Formula, Objective-C, OCaml, Pascal, Perl, PHP, PowerShell, Prolog, Protocol Buffers, PureScript, Python, R, Racket, Reason, Ruby, Rust, Sass, Scala, Scheme, SCSS, Shell, Smalltalk, Solidity, SQL, Swift, TOML, TypeScript, VB.Net, Verilog, VHDL, Visual Basic, WebAssembly, XML, YAML';

/** The others are called by their label in lower case. */
const VALUES: Readonly<Record<string, string>> = {
  'Plain Text': 'plaintext',
  'ASCII Art': 'ascii',
  Assembly: 'x86asm',
  'C#': 'csharp',
  'C++': 'cpp',
  Docker: 'dockerfile',
  'F#': 'fsharp',
  'LLVM IR': 'llvm',
  'Notion Formula': 'notion',
  'Objective-C': 'objectivec',
  'Protocol Buffers': 'protobuf',
  Reason: 'reasonml',
  Sass: 'scss',
  'VB.Net': 'vbnet',
  'Visual Basic': 'vbnet',
  WebAssembly: 'wasm',
};

/**
 * "C#" becomes `csharp` by the table, while "Ruby" isn't in it and becomes `ruby`.
 */
export const languages: readonly CodeLanguage[] = LABELS.split(', ').map((label) => ({
  label,
  value: VALUES[label] ?? label.toLowerCase(),
}));

/**
 * Values aren't unique: `vbnet` gives "VB.Net" and never "Visual Basic", `scss` gives "Sass". A
 * missing or unlisted value reads "Plain Text".
 */
export function languageLabel(value: string | undefined): string {
  return languages.find((language) => language.value === (value || 'plaintext'))?.label ?? 'Plain Text';
}

/** Other names by which code comes from elsewhere. */
const ALIASES: Readonly<Record<string, readonly string[]>> = {
  bash: ['sh', 'zsh', 'shellscript'],
  clojure: ['clj'],
  coffeescript: ['coffee'],
  cpp: ['c++', 'cc', 'hpp'],
  csharp: ['cs', 'c#'],
  diff: ['patch'],
  dockerfile: ['docker'],
  elixir: ['ex', 'exs'],
  erlang: ['erl'],
  fsharp: ['fs', 'f#'],
  go: ['golang'],
  graphql: ['gql'],
  haskell: ['hs'],
  hcl: ['tf', 'terraform'],
  html: ['xhtml', 'htm'],
  javascript: ['js', 'jsx', 'mjs', 'cjs', 'node', 'javascriptreact'],
  json: ['jsonc', 'json5'],
  julia: ['jl'],
  kotlin: ['kt', 'kts'],
  latex: ['tex'],
  makefile: ['make', 'mk'],
  markdown: ['md', 'mdx'],
  objectivec: ['objc', 'objective-c', 'obj-c'],
  ocaml: ['ml'],
  perl: ['pl'],
  plaintext: ['text', 'txt', 'plain'],
  powershell: ['ps', 'ps1', 'pwsh'],
  protobuf: ['proto'],
  python: ['py', 'python3'],
  ruby: ['rb'],
  rust: ['rs'],
  scheme: ['scm'],
  shell: ['console', 'shellsession'],
  typescript: ['ts', 'tsx', 'mts', 'cts', 'typescriptreact'],
  x86asm: ['asm', 'nasm'],
  yaml: ['yml'],
};

/**
 * Turned round for the lookup, from alias to value. An alias given under two values would lead to
 * the later one.
 */
const NAMES = new Map(
  Object.entries(ALIASES).flatMap(([value, aliases]) => aliases.map((alias) => [alias, value])),
);

/** The name in the list above for what a language is called elsewhere; one that isn't in the list stays as it is. */
export function listedLanguage(name: string): string {
  // The aliases are all in lower case, so "JS" is found as `js` and becomes `javascript`.
  const lower = name.toLowerCase();
  return NAMES.get(lower) ?? lower;
}
