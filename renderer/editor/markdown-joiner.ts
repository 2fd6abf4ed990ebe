/**
 * Holds back half-received markdown, so that a streamed text never shows a single asterisk and then jumps to bold.
 * Code, tables and long documents pass a line at a time.
 */

const FENCE_OPENING = /^```[^`\s]*$/;
const COMPLETE_BOLD = /^\*\*[^*]+\*\*$/;
const COMPLETE_TAG = /^<[^<>]+>$/;
const COMPLETE_LINK = /^\[[^\]]*\]\([^)]*\)$/;
const UNORDERED_MARKER = /^[*-]\s+\S/;
const ORDERED_MARKER = /^\d+\.\s+\S/;
const TODO_MARKER = /^[*-]\s+\[[ xX]\]\s+\S/;
const OPENING_CHARACTER = /^[*<`|[\-\d]$/;

const LARGE_DOCUMENT_LENGTH = 2500;
/** A held text longer than this is ordinary text after all. */
const LONGEST_CONSTRUCT = 30;
const SHORTEST_TABLE_LINE = 10;

export class MarkdownJoiner {
  #buffer = '';
  #documentCharacterCount = 0;
  #isBuffering = false;
  #streamingCodeBlock = false;
  #streamingTable = false;
  #streamingLargeDocument = false;

  /** Takes a piece of the stream and gives what can be inserted now. */
  processText(text: string): string {
    let output = '';
    for (const character of text) {
      this.#documentCharacterCount++;
      if (this.#streamingCodeBlock || this.#streamingTable || this.#streamingLargeDocument) {
        output += this.#passLines(character);
      } else if (this.#isBuffering) {
        output += this.#hold(character);
      } else if (OPENING_CHARACTER.test(character)) {
        this.#buffer += character;
        this.#isBuffering = true;
      } else {
        output += character;
      }
    }
    return output;
  }

  /** What is still held, at the end of the stream. */
  flush(): string {
    return this.#release();
  }

  #release(): string {
    const held = this.#buffer;
    this.#buffer = '';
    this.#isBuffering = false;
    return held;
  }

  #passLines(character: string): string {
    let output = '';
    this.#buffer += character;
    if (character === '\n') {
      output += this.#buffer;
      this.#buffer = '';
    }
    if (this.#streamingCodeBlock && this.#buffer.trimEnd() === '```') {
      this.#streamingCodeBlock = false;
      output += this.#release();
    }
    if (this.#streamingTable && this.#buffer.length > SHORTEST_TABLE_LINE && !this.#buffer.includes('|')) {
      this.#streamingTable = false;
      output += this.#release();
    }
    return output;
  }

  #hold(character: string): string {
    this.#buffer += character;
    const held = this.#buffer;
    if (FENCE_OPENING.test(held)) {
      this.#streamingCodeBlock = true;
    } else if (held.startsWith('|') && held.endsWith('|')) {
      this.#streamingTable = true;
    } else if (this.#documentCharacterCount > LARGE_DOCUMENT_LENGTH) {
      this.#streamingLargeDocument = true;
    } else if (isComplete(held) || isOrdinaryText(held, character)) {
      return this.#release();
    }
    return '';
  }
}

function isComplete(held: string): boolean {
  return (
    COMPLETE_BOLD.test(held) || COMPLETE_TAG.test(held) || isListMarker(held) || COMPLETE_LINK.test(held)
  );
}

function isListMarker(held: string): boolean {
  if (UNORDERED_MARKER.test(held) && held.includes('[')) return TODO_MARKER.test(held);
  return UNORDERED_MARKER.test(held) || ORDERED_MARKER.test(held) || TODO_MARKER.test(held);
}

function isOrdinaryText(held: string, character: string): boolean {
  // A link's address may be long, and a line break may stand in its text.
  if (held.startsWith('[') && held.includes('http')) return false;
  return character === '\n' || held.length > LONGEST_CONSTRUCT;
}
