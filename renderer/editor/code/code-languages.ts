/**
 * Holds the languages that a code block can be set to, and finds the label for a stored value. The
 * list is built once, when the module loads, from a string of labels and a table of those whose
 * value isn't simply the label in lower case.
 */
export interface CodeLanguage {
  label: string;
  /** The highlighter's name for it, kept with the block. */
  value: string;
}

/**
 * Split at a comma with a space, so no label may contain that. The order here is the order of
 * `languages`.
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
 * 'Rust' isn't in the table and becomes 'rust'; 'C++' is, and becomes 'cpp'.
 */
export const languages: readonly CodeLanguage[] = LABELS.split(', ').map((label) => ({
  label,
  value: VALUES[label] ?? label.toLowerCase(),
}));

/**
 * Where labels share a value the first in the list wins: 'scss' gives 'Sass', and 'vbnet' gives
 * 'VB.Net'. A missing, empty or unknown value gives 'Plain Text'.
 */
export function languageLabel(value: string | undefined): string {
  return languages.find((language) => language.value === (value || 'plaintext'))?.label ?? 'Plain Text';
}
