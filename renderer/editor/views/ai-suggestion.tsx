/*
 * Puts a coloured bar beside a block that carries an aiSuggestion, blue for the type 'replace' and
 * green for any other, and names the suggestion's id and type in data attributes.
 */
import type { ReactNode } from 'react';
import { WrittenByOthers } from '#renderer/kit/picture.tsx';
import type { RichTextElement } from '#shared/rich-text/value.ts';

/** Marks a block that an AI suggestion put into the note and that waits for review. */
export function AiSuggestionNodeWrapper({
  element: { aiSuggestion },
  children,
}: {
  element: RichTextElement;
  children: ReactNode;
}) {
  // Without a suggestion the children are returned bare, with no div around them that could
  // disturb the layout.
  if (!aiSuggestion) return children;
  const isReplacement = aiSuggestion.type === 'replace';
  const look = isReplacement
    ? 'ai-suggestion-replace border-[#3b82f6] bg-[#3b82f6]/6'
    : 'ai-suggestion-insert border-[#22c55e] bg-[#22c55e]/6';
  return (
    <div
      className={`ai-suggestion border-l-3 pl-2 transition-colors duration-150 ${look}`}
      data-ai-suggestion-id={aiSuggestion.id}
      data-ai-suggestion-type={aiSuggestion.type}
    >
      <WrittenByOthers value>{children}</WrittenByOthers>
    </div>
  );
}
