/*
 * Draws a tool's reply in a scrolling box, labelled and indented as JSON when its first character
 * after any white space is a bracket or brace.
 */
import { CodeXml } from 'lucide-react';

/** What a tool answered, as it came; JSON is made legible. */
export function ReplyBlock({ text }: { text: string }) {
  const isJson = /^\s*[[{]/.test(text);
  return (
    <div className="my-1 ml-6 overflow-hidden rounded-md border bg-muted/40">
      <div className="flex items-center gap-1 px-2.5 pt-1.5 text-muted-foreground text-xs">
        {isJson && <CodeXml aria-hidden className="size-3.5" />}
        {isJson ? 'json' : 'plaintext'}
      </div>
      <pre className="max-h-48 select-text overflow-y-auto whitespace-pre-wrap px-2.5 pt-1 pb-6 font-mono text-xs [mask-image:linear-gradient(to_top,transparent,black_1.5rem)] [overflow-wrap:anywhere]">
        {isJson ? indented(text) : text}
      </pre>
    </div>
  );
}

function indented(json: string): string {
  try {
    return JSON.stringify(JSON.parse(json), null, 2);
  } catch {
    // A reply such as "[done] 3 files" begins like JSON but can't be parsed; it is shown
    // unchanged, still under the json label.
    return json;
  }
}
