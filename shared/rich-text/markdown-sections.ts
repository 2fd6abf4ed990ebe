/**
 * The parser's time grows with the square of a text's length, so a long text is parsed in sections. A section
 * may only end where no construct can reach across: before an unindented line of text, a heading or a quote that
 * follows a blank line, outside fenced code and formulas. Where that is in doubt, the rest stays in one piece.
 */

const SECTION_LENGTH = 2000;

/** Link definitions count for the whole text. */
const DEFINITION = /^[ \t>*+\-\d.)]*\[[^\]\n]+\]:/m;
/** Raw HTML that ends at a marker of its own, not at the next blank line. */
const OPEN_HTML = /<(?:script|pre|style|textarea|\?|!\[CDATA\[|![a-z]|!--(?!.*-->))/i;
const FENCE = /^((?:[ \t]|[-+*>]|\d+[.)])*)(`{3,}|~{3,}|\${2,})([\s\S]*)$/;
const FENCE_INDENT = /^ {0,3}$/;
const TOP_LEVEL_TEXT = /^[^\s\-+*\d>]/;
const LIST_ITEM = /^ {0,3}(?:[-+*]|\d+[.)])(?:\s|$)/;

interface Fence {
  marker: string;
  /** Opened inside a list item or a quote, which the next unindented line ends. */
  place: 'top' | 'container' | 'unclear';
}

export function splitMarkdown(markdown: string, sectionLength = SECTION_LENGTH): string[] {
  if (markdown.length < 2 * sectionLength || DEFINITION.test(markdown)) return [markdown];
  const sections: string[] = [];
  let sectionStart = 0;
  let position = 0;
  let fence: Fence | undefined;
  let inList = false;
  let afterBlank = false;
  for (const line of markdown.split(/(?<=\n)/)) {
    const start = position;
    position += line.length;
    const text = line.trimEnd();
    // After a blank line a quote is a new one.
    if (TOP_LEVEL_TEXT.test(text) || (afterBlank && text.startsWith('>'))) {
      if (fence?.place === 'unclear') break;
      if (fence?.place === 'container') fence = undefined;
      if (!fence && afterBlank) {
        inList = false;
        if (start - sectionStart >= sectionLength) {
          sections.push(markdown.slice(sectionStart, start));
          sectionStart = start;
        }
      }
    }
    afterBlank = text === '';
    const [, prefix = '', marker = '', rest = ''] = FENCE.exec(text) ?? [];
    if (fence) {
      const closes =
        marker[0] === fence.marker[0] &&
        marker.length >= fence.marker.length &&
        rest.trim() === '' &&
        // In code at the top level, an indented or quoted fence is a line of the code.
        (fence.place !== 'top' || FENCE_INDENT.test(prefix));
      if (closes) fence = undefined;
      continue;
    }
    if (OPEN_HTML.test(text)) break;
    if (LIST_ITEM.test(text)) inList = true;
    if (marker && !(marker[0] !== '~' && rest.includes(marker[0] as string))) {
      const place = fencePlace(prefix, inList);
      if (place) fence = { marker, place };
    }
  }
  sections.push(markdown.slice(sectionStart));
  return sections;
}

/** Nothing for a line that is indented so far that it is code itself. */
function fencePlace(prefix: string, inList: boolean): Fence['place'] | undefined {
  if (/\S/.test(prefix)) return 'container';
  if (inList && prefix !== '') return 'unclear';
  return FENCE_INDENT.test(prefix) ? 'top' : undefined;
}
