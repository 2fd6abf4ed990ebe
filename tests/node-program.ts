/**
 * The text of a program that any other one can start, and that is the process itself. A first line that names Node.js would
 * do the same, but not where its path has a blank.
 */
export const nodeProgram = (source: string) =>
  `#!/bin/sh\n':' //; exec '${process.execPath}' "$0" "$@"\n${source}`;
