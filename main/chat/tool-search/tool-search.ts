/*
 * Keeps most tools out of the model's sight until it searches for them. `createToolSearch` lists
 * the tools once as entries, and both searches, by words and by pattern, give places in that list.
 * `answer` turns places into a text for the model and notes the ids in `found`, which
 * `toolsInSight` adds to what was visible from the start. So the caller has to ask for
 * `toolsInSight` again before each step, and needs a new search for each answer that should begin
 * with nothing found.
 */
import type { Tool, ToolSet } from 'ai';
import * as v from 'valibot';
import { DEFAULT_TOOL_SEARCH_LIMIT, MAX_TOOL_SEARCH_LIMIT } from '../constants.ts';
import { buildConnectedToolMetadataMap } from '../tools/connected-tools.ts';
import { toolInput } from '../tools/tool-input.ts';
import type { ConnectedToolMetadata } from '../tools/tool-source.ts';
import { findPattern } from './pattern.ts';
import { rankTexts } from './ranking.ts';

/**
 * A model that sees two hundred tools at once picks the wrong one. It sees a few, and two that search among all others;
 * what they find it can use for the rest of the answer.
 */
export interface ToolSearch {
  /** All tools, with those that search. */
  readonly tools: ToolSet;
  /** The names of those that the model sees in its next step. */
  toolsInSight(): string[];
}

export interface SearchedTools {
  readonly tools: ToolSet;
  /** Those of services; the others are Orvo's own. */
  readonly toolMetadata: readonly ConnectedToolMetadata[];
  /** What the model needn't search for. */
  readonly inSight: ReadonlySet<string>;
}

export const TOOL_SEARCH_TOOL_NAMES = ['orvo_tool_search_bm25', 'orvo_tool_search_regex'] as const;

/**
 * What is searched and shown of a tool. `id` is its key in the tool set, by which the model calls
 * it; `name` may be shorter, such as `send` for `Mail__send`.
 */
interface Entry {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly source: 'orvo' | 'mcp';
  readonly serverName: string | undefined;
  readonly parameters: readonly string[] | undefined;
  readonly tool: Tool;
}

export function createToolSearch({ tools, toolMetadata, inSight }: SearchedTools): ToolSearch {
  const entries = listEntries(tools, toolMetadata);
  // Only grows, and keeps the order in which tools were found.
  const found = new Set<string>();
  // Made at the first search by words, as many answers may need none. It can be kept because the
  // entries don't change.
  let ranked: ReturnType<typeof rankTexts> | undefined;

  // Filters before it cuts. If the best place is one of Orvo's own tools and the next is a
  // service's, `category: 'mcp'` with `limit: 1` still gives the second.
  const answer = async (places: readonly number[], { category = 'all', limit }: Filter, nothing: string) => {
    const results = places
      .flatMap((place) => entries[place] ?? [])
      .filter(({ source }) => category === 'all' || source === category)
      .slice(0, limit ?? DEFAULT_TOOL_SEARCH_LIMIT);
    if (results.length === 0) return nothing;
    // What is in sight already would otherwise stand twice in `toolsInSight`.
    for (const { id } of results) if (!inSight.has(id)) found.add(id);
    const described = await Promise.all(results.map(describe));
    return `Found ${results.length} tool(s). These tools are now available:\n\n${described.join('\n\n---\n\n')}`;
  };

  const [byWords, byPattern] = TOOL_SEARCH_TOOL_NAMES;
  const searchTools: ToolSet = {
    [byWords]: {
      description:
        'Search for available tools by keyword using BM25 over tool names and descriptions. Use this for natural-language capability lookup, then call one of the returned tools.',
      inputSchema: toolInput(byWordsSchema),
      execute({ query, ...filter }: v.InferOutput<typeof byWordsSchema>) {
        // Places in the ranking are places in `entries`, so the order of both has to stay the
        // same. A tool without a name of its own has its id in the text twice.
        ranked ??= rankTexts(entries.map(({ id, name, description }) => `${id} ${name} ${description}`));
        const nothing = `No tools found matching "${query}". Try broader keywords.`;
        return answer(ranked.rank(query), filter, nothing);
      },
    },
    [byPattern]: {
      description:
        'Search the available tools with a JavaScript regular-expression pattern over tool names and descriptions, case-insensitive. Use this when you know likely tool, server, or capability words.',
      inputSchema: toolInput(byPatternSchema),
      execute({ pattern, ...filter }: v.InferOutput<typeof byPatternSchema>) {
        let places: number[];
        try {
          // Throws for a pattern that is none and for one that takes too long. Both become a text,
          // so that the model can try another instead of the call failing.
          places = findPattern(
            pattern,
            entries.map(({ id, name, description }) => [id, name, description]),
          );
        } catch {
          return `Invalid regex pattern: "${pattern}". Use a valid JavaScript regular expression.`;
        }
        return answer(places, filter, `No tools matched pattern "${pattern}". Try a different regex.`);
      },
    },
  };
  return {
    tools: { ...tools, ...searchTools },
    // Put together at each call, so what one step has found is there in the next.
    toolsInSight: () => [...inSight, ...TOOL_SEARCH_TOOL_NAMES, ...found],
  };
}

/**
 * Shared by both searches, which is why `Filter` can be taken from the schema of either.
 */
const filter = {
  category: v.optional(
    v.pipe(
      v.picklist(['all', 'orvo', 'mcp']),
      v.description(
        'Optional source filter. Use mcp for external connected services and orvo for built-in Orvo tools.',
      ),
    ),
  ),
  limit: v.optional(
    v.pipe(
      v.number(),
      v.integer(),
      v.minValue(1),
      v.maxValue(MAX_TOOL_SEARCH_LIMIT),
      v.description(`Maximum number of tools to return. Defaults to ${DEFAULT_TOOL_SEARCH_LIMIT}.`),
    ),
  ),
};
const byWordsSchema = v.strictObject({
  query: v.pipe(
    v.string(),
    v.minLength(1),
    v.description('Search keywords describing the capability you need.'),
  ),
  ...filter,
});
const byPatternSchema = v.strictObject({
  pattern: v.pipe(
    v.string(),
    v.minLength(1),
    v.maxLength(200),
    v.description(
      'Regex pattern to match against tool names and descriptions, such as "github.*issue" or "email|gmail|inbox".',
    ),
  ),
  ...filter,
});
type Filter = Pick<v.InferOutput<typeof byWordsSchema>, 'category' | 'limit'>;

function listEntries(tools: ToolSet, toolMetadata: readonly ConnectedToolMetadata[]): Entry[] {
  const ofServices = buildConnectedToolMetadataMap(toolMetadata);
  return Object.entries(tools).map(([id, tool]) => {
    // Metadata alone decides whether a tool counts as a service's; one without it is taken for
    // Orvo's own.
    const known = ofServices[id];
    // A description that isn't a string counts as empty: it can't be searched, and `describe`
    // shows "(no description)".
    const own = typeof tool.description === 'string' ? tool.description : '';
    return {
      id,
      name: known?.name || id,
      description: known?.description ?? own,
      source: known ? 'mcp' : 'orvo',
      serverName: known?.serverName,
      parameters: known?.parameters,
      tool,
    };
  });
}

async function describe(entry: Entry): Promise<string> {
  const { id, name, description, source, serverName } = entry;
  // A list from the metadata is taken even when it is empty. The schema is read only when there is
  // no list.
  const parameters = entry.parameters ?? (await parametersOf(entry.tool));
  return [
    `### ${id}`,
    `Source: ${serverName ? `${source}:${serverName}` : source}`,
    `Name: ${name}`,
    `Description: ${description || '(no description)'}`,
    ...(parameters.length > 0 ? [`Parameters: ${parameters.join(', ')}`] : []),
  ].join('\n');
}

/**
 * Gives the names at the top level only, and an empty list for a schema without properties. The
 * JSON schema may be a promise, hence the `await` before its properties are read.
 */
async function parametersOf({ inputSchema }: Tool): Promise<string[]> {
  const { asSchema } = await import('ai');
  return Object.keys((await asSchema(inputSchema).jsonSchema).properties ?? {});
}
