import type { Link, Nodes, Parents, PhrasingContent, Text } from 'mdast';

/** Names and addresses in running text, which are links without saying so. */

const AT_MENTION = /(?<=^|\s)@([\w-]+)(?=[\s.,;:!?)]|$)/g;

/** Turns `@name` into a link to `mention:name`. */
export function linkAtMentions(tree: Nodes): void {
  linkMatches(tree, AT_MENTION, ([, name = '']) => textLink(name, `mention:${name}`));
}

/** Without the punctuation that ends a sentence; brackets belong to an address when they close in it. */
const ADDRESS =
  /(?:(?<![a-z])https?:\/\/|(?<=^|[\s*_~([])www\.)(?:[^\s<>()\\]|\([^\s<>()\\]*\))*(?:[^\s<>()\\?!.,:;*_~'"]|\([^\s<>()\\]*\))/gi;

/**
 * A reader makes a link of a plain address, and takes what the writer has escaped in it, or put right behind it, for a
 * part of the address.
 */
export function linkAddresses(tree: Nodes): void {
  linkMatches(tree, ADDRESS, ([address]) => textLink(address, toUrl(address)));
}

function toUrl(address: string): string {
  return /^www/i.test(address) ? `http://${address}` : address;
}

/** The plain addresses in a text, in their order. */
export function findAddresses(text: string): { index: number; text: string; url: string }[] {
  return [...text.matchAll(ADDRESS)].map(({ index, 0: address }) => ({
    index,
    text: address,
    url: toUrl(address),
  }));
}

export function textLink(text: string, url: string): Link {
  return { type: 'link', url, children: [{ type: 'text', value: text }] };
}

function linkMatches(node: Nodes, pattern: RegExp, toLink: (match: RegExpExecArray) => Link): void {
  if (!('children' in node) || node.type === 'link') return;
  const parent = node as Parents;
  parent.children = (parent.children as Nodes[]).flatMap((child): Nodes[] => {
    if (child.type === 'text') return splitAtMatches(child, pattern, toLink);
    linkMatches(child, pattern, toLink);
    return [child];
  }) as typeof parent.children;
}

function splitAtMatches(
  text: Text,
  pattern: RegExp,
  toLink: (match: RegExpExecArray) => Link,
): PhrasingContent[] {
  const parts: PhrasingContent[] = [];
  let position = 0;
  for (const match of text.value.matchAll(pattern)) {
    if (match.index > position) parts.push({ type: 'text', value: text.value.slice(position, match.index) });
    parts.push(toLink(match));
    position = match.index + match[0].length;
  }
  if (position === 0) return [text];
  if (position < text.value.length) parts.push({ type: 'text', value: text.value.slice(position) });
  return parts;
}
