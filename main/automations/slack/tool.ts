/*
 * Provides the shape of a tool, the argument schemas that tools share and small readers for
 * Slack's loosely typed answers. slackTool wraps a typed run so that it accepts unknown arguments,
 * checks them against the tool's schema and calls the original only with parsed output.
 */
import * as v from 'valibot';
import type { SlackApi, SlackData } from './api.ts';

/** What one of Slack's tools is made of, and the arguments that several take. */

export interface SlackTool {
  readonly name: string;
  readonly description: string;
  readonly input: v.GenericSchema;
  /** What the user has to have allowed for it. */
  readonly scope: string;
  /**
   * Left out for tools that only read; it decides the readOnlyHint.
   */
  readonly writes?: true;
  run(slack: SlackApi, args: unknown): Promise<object>;
}

export function slackTool<const Schema extends v.GenericSchema>(
  tool: Omit<SlackTool, 'input' | 'run'> & {
    readonly input: Schema;
    run(slack: SlackApi, args: v.InferOutput<Schema>): Promise<object>;
  },
): SlackTool {
  return {
    ...tool,
    run(slack, args) {
      // The parsed output is passed on, not args: defaults are filled in and texts trimmed there.
      const { success, output, issues } = v.safeParse(tool.input, args);
      if (success) return tool.run(slack, output);
      // All problems are gathered into one message, so a caller can correct them in one go.
      const problems = issues.map((issue) => {
        const place = v.getDotPath(issue);
        return place ? `${place}: ${issue.message}` : issue.message;
      });
      throw new Error(`Invalid arguments: ${problems.join('; ')}`);
    },
  };
}

export const text = (description: string) => v.pipe(v.string(), v.minLength(1), v.description(description));
export const optionalText = (description: string) =>
  v.optional(v.pipe(v.string(), v.description(description)));
export const trimmed = (max: number, description: string) =>
  v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(max), v.description(description));

/**
 * limit(20, 100) gives 20 when left out and refuses 0, 101 or 2.5 instead of clamping them.
 */
export const limit = (usual: number, max: number) =>
  v.optional(v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(max)), usual);
export const cursor = optionalText('next_cursor of the page before.');

export const channelId = text('Id of a channel or conversation, as the other tools return it.');
export const messageTs = text("The message's ts.");
export const fileId = text('Like F0123456789.');
export const recordId = text('Like Rec0123456789.');

export const idOf = (value: unknown): string | null => (typeof value === 'string' && value ? value : null);
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
export const recordOf = (value: unknown): SlackData =>
  typeof value === 'object' && value !== null ? (value as SlackData) : {};
/**
 * Anything but an array gives an empty list, and an entry that is no object becomes an empty
 * record, so callers can destructure without checks.
 */
export const recordsOf = (value: unknown): SlackData[] => (Array.isArray(value) ? value.map(recordOf) : []);

/**
 * Slack may mark the last page with an empty cursor; idOf makes that null, which ends the loop in
 * findPaged.
 */
export const nextCursor = ({ response_metadata }: SlackData) => idOf(recordOf(response_metadata).next_cursor);

/** As people write a channel, a person or an emoji: "#general", "@ann". */
export function wantedName(query: string, sign: string): string {
  const name = query.trim().toLowerCase();
  // Only one sign is taken off, and only at the start.
  return name.startsWith(sign) ? name.slice(sign.length) : name;
}
