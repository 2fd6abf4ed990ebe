/*
 * Gives Streamdown's code blocks the class names of the note editor's highlighter. `highlight`
 * answers at once when the highlighter is loaded, else with null and later through the callback.
 * `colour` turns the tokens of each line into pieces that together make up the whole line.
 */
import '#renderer/editor/code/code-colours.css';
import type { CodeHighlighterPlugin, HighlightResult } from 'streamdown';
import { hasHighlighter, loadHighlighter, tokenizeWritten } from '#renderer/editor/code/highlighting.ts';
import { listedLanguage } from '#shared/rich-text/code-languages.ts';

function colour(
  language: string,
  code: string,
  callback?: (result: HighlightResult) => void,
): HighlightResult {
  // Runs the same colouring again and reports its result, so code that was coloured in part can be
  // completed.
  const onPause = () => callback?.(colour(language, code, callback));
  const coloured = tokenizeWritten(listedLanguage(language), code, onPause);
  const lines = code.split('\n').map((line, index) => {
    const tokens: HighlightResult['tokens'][number] = [];
    let end = 0;
    for (const token of coloured[index] ?? []) {
      // Text between tokens stays uncoloured: in "let x = 1" with tokens at 0–3 and 8–9, " x = "
      // is put between them.
      if (token.start > end) tokens.push({ content: line.slice(end, token.start) });
      tokens.push({
        content: line.slice(token.start, token.end),
        htmlAttrs: { className: token.className },
      });
      end = token.end;
    }
    // Adds the rest of the line. An empty line still gets one empty token.
    if (end < line.length || tokens.length === 0) tokens.push({ content: line.slice(end) });
    return tokens;
  });
  return { tokens: lines };
}

/** Code of an answer in the colours that it has in a note. */
export const codeColours: CodeHighlighterPlugin = {
  name: 'shiki',
  type: 'code-highlighter',
  getSupportedLanguages: () => [],
  supportsLanguage: () => true,
  // The colours come from the style sheet.
  getThemes: () => ['light', 'dark'],
  highlight({ code, language }, callback) {
    if (hasHighlighter()) return colour(language, code, callback);
    loadHighlighter().then(() => callback?.(colour(language, code, callback)), console.error);
    return null;
  },
};
