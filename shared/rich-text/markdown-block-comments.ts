import type { Html, Nodes, RootContent } from 'mdast';

/**
 * Callouts, toggles, columns and players have no markdown of their own. They are written as their content
 * between two comments that no reader shows; the opening one holds their properties.
 */

const OPEN_COMMENT =
  /^<!-- (callout|toggle|column_group|column|toc|video|audio|file|media_embed)(?: (\{.*\}))? -->$/;
const CLOSE_COMMENT = /^<!-- \/(\w+) -->$/;

export interface CommentedBlock {
  type: 'commentedBlock';
  kind: string;
  properties: Record<string, unknown>;
  children: RootContent[];
}

export function writeBlockComments(
  kind: string,
  properties: Record<string, unknown>,
  content: readonly RootContent[],
): RootContent[] {
  const used = Object.fromEntries(Object.entries(properties).filter(([, value]) => value !== undefined));
  // Two hyphens could end the comment early.
  const json = JSON.stringify(used).replaceAll('--', '-\\u002d');
  const open = json === '{}' ? `<!-- ${kind} -->` : `<!-- ${kind} ${json} -->`;
  return [html(open), ...content, html(`<!-- /${kind} -->`)];
}

function html(value: string): Html {
  return { type: 'html', value };
}

/** Finds the pairs among the blocks of one parent; a comment without its partner stays as it is. */
export function pairBlockComments(blocks: readonly Nodes[]): (Nodes | CommentedBlock)[] {
  if (!blocks.some((block) => block.type === 'html')) return [...blocks];
  const output: (Nodes | CommentedBlock)[] = [];
  const open: { kind: string; properties: Record<string, unknown>; position: number }[] = [];
  for (const block of blocks) {
    output.push(block);
    if (block.type !== 'html') continue;
    const [, kind, json] = OPEN_COMMENT.exec(block.value) ?? [];
    if (kind) {
      open.push({ kind, properties: parseProperties(json), position: output.length - 1 });
      continue;
    }
    const closing = CLOSE_COMMENT.exec(block.value)?.[1];
    const index = closing ? open.findLastIndex((comment) => comment.kind === closing) : -1;
    const comment = open[index];
    if (!comment) continue;
    open.length = index;
    const children = output.splice(comment.position).slice(1, -1) as RootContent[];
    output.push({ type: 'commentedBlock', kind: comment.kind, properties: comment.properties, children });
  }
  return output;
}

function parseProperties(json: string | undefined): Record<string, unknown> {
  if (!json) return {};
  try {
    const { type: _type, children: _children, ...properties } = JSON.parse(json);
    return properties;
  } catch {
    return {};
  }
}
