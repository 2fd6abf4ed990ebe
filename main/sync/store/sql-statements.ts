const TOKEN = /'(?:[^']|'')*'|"(?:[^"]|"")*"|`[^`]*`|\[[^\]]*\]|--[^\n]*|\/\*[\s\S]*?\*\/|\w+|;|[^\w\s]|\s+/g;

/** The statements of a script, since the engine runs only the first one and says nothing of the others. */
export function splitStatements(script: string): string[] {
  const statements: string[] = [];
  let current = '';
  let words: string[] = [];
  for (const [token] of script.matchAll(TOKEN)) {
    current += token;
    const isWord = /^\w/.test(token);
    if (isWord) words.push(token.toUpperCase());
    if (token !== ';') continue;
    const isTrigger = words[0] === 'CREATE' && words.slice(1, 3).includes('TRIGGER');
    if (isTrigger && words.at(-1) !== 'END') continue;
    if (words.length > 0) statements.push(current);
    [current, words] = ['', []];
  }
  return words.length > 0 ? [...statements, current] : statements;
}
