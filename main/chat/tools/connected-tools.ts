import { type ChatUiMessage, getMessageText, getToolPartName, isToolPart } from '#shared/chat/message.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import type { ConnectedToolMetadata } from './tool-source.ts';
import type { TurnTools } from './turn-tools.ts';

/** What is known of the tools of connected services, and which of them the user means. */

/** Shorter names stand in too many words: "X", "Go". */
const MIN_SERVER_NAME_LENGTH = 3;

const hasName = (tool: ConnectedToolMetadata): tool is ConnectedToolMetadata & { namespacedName: string } =>
  Boolean(tool.namespacedName);

/** All tools of the services that the text names. */
export function selectMentionedConnectedToolNames(
  userText: string,
  toolMetadata: readonly ConnectedToolMetadata[],
): string[] {
  const text = userText.toLowerCase();
  const isMentioned = ({ serverName = '' }: ConnectedToolMetadata) => {
    const name = serverName.trim().toLowerCase();
    return name.length >= MIN_SERVER_NAME_LENGTH && text.includes(name);
  };
  return toolMetadata
    .filter(hasName)
    .filter(isMentioned)
    .map(({ namespacedName }) => namespacedName);
}

/** Of the tools that the user has picked, those that there are. */
export function selectPreferredConnectedToolNames(
  preferredToolNames: readonly string[] = [],
  toolMetadata: readonly ConnectedToolMetadata[],
): string[] {
  const known = new Set(toolMetadata.map(({ namespacedName }) => namespacedName));
  return [...new Set(preferredToolNames)].filter((name) => known.has(name));
}

/**
 * The tools that the model needn't look for: those that are always there, that the user has named or picked, and that it
 * has found already for an answer that goes on now.
 */
export function toolNamesInSight(
  {
    messages,
    preferredToolNames,
  }: { messages: readonly ChatUiMessage[]; preferredToolNames?: readonly string[] | undefined },
  { alwaysActive, toolMetadata }: Pick<TurnTools, 'alwaysActive' | 'toolMetadata'>,
): Set<string> {
  const place = messages.findLastIndex(({ role }) => role === 'user');
  const question = messages[place];
  const answer = messages.slice(place + 1).flatMap(({ parts }) => parts.filter(isToolPart));
  return new Set([
    ...alwaysActive,
    ...selectMentionedConnectedToolNames(question ? getMessageText(question) : '', toolMetadata),
    ...selectPreferredConnectedToolNames(preferredToolNames, toolMetadata),
    ...answer.map(getToolPartName),
  ]);
}

export interface ToolDescription {
  name: string;
  description: string | undefined;
  /** The names of what it takes. */
  parameters: string[];
  serverName: string | undefined;
}

/** For a search among the tools, by the names that models call. */
export function buildConnectedToolMetadataMap(
  tools: readonly ConnectedToolMetadata[],
): Record<string, ToolDescription> {
  return Object.fromEntries(
    tools.filter(hasName).map(({ namespacedName, name, description, inputSchema, serverName }) => {
      const properties = isPlainObject(inputSchema) ? inputSchema.properties : undefined;
      return [namespacedName, { name, description, parameters: Object.keys(properties ?? {}), serverName }];
    }),
  );
}
