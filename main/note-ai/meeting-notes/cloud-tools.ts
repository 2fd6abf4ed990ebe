/*
 * Describes the two document tools in the form that the `ai` package takes, and judges from a
 * finished step whether its edits went through. The tool names come from the shared schemas, while
 * the descriptions and the input schema for edits are written here for the notetaker. Calls of the
 * model are passed to the `execute` of the caller, and what that answers comes back as the
 * `output` that `hasAppliedEdits` reads.
 */
import type { JSONSchema7 } from '@ai-sdk/provider';
import type { StepResult, ToolSet } from 'ai';
import type { RichTextEditResult } from '#main/documents/editor/document-tools.ts';
import { richTextEditSchema, richTextReadSchema } from '#main/documents/editor/tool-schemas.ts';

/** The tools on the document as the notetaker's prompt counts on them. */

const READ_DESCRIPTION =
  'Read the current meeting notes document. Returns HTML with data-node-id attributes for targeting.';

const EDIT_DESCRIPTION =
  'Edit the meeting notes document. Each operation acts on exactly one target node identified by its data-node-id, and the content is HTML for that single location only — never a snapshot of the surrounding document. The operations section of the system prompt holds the full contract and a worked example.';

const EDIT_INPUT: JSONSchema7 = {
  type: 'object',
  properties: {
    operations: {
      type: 'array',
      items: {
        type: 'object',
        properties: {
          type: {
            type: 'string',
            enum: ['replace', 'insertBefore', 'insertAfter'],
            description:
              '"replace" swaps one existing node for its new version. "insertBefore" and "insertAfter" add a brand-new sibling and leave the target unchanged. They are not interchangeable.',
          },
          target: {
            type: 'string',
            description:
              'The data-node-id of the single node that the operation acts on. "doc" only for an intended rewrite of the whole document, which is rare.',
          },
          content: {
            type: 'string',
            description:
              'HTML for that one location. For a replace: the new version of the target, usually one block. Never copies of other existing nodes, and never data-node-id attributes.',
          },
        },
        required: ['type', 'target', 'content'],
        additionalProperties: false,
      },
    },
  },
  required: ['operations'],
  additionalProperties: false,
};

/** `execute` runs a tool and answers what the model is told. */
export async function createCloudTools(
  execute: (toolName: string, input: unknown) => unknown,
): Promise<ToolSet> {
  // Loaded on the first use; the imports at the top are types only and load nothing.
  const { jsonSchema } = await import('ai');
  return {
    [richTextReadSchema.name]: {
      description: READ_DESCRIPTION,
      inputSchema: jsonSchema({ type: 'object', properties: {}, additionalProperties: false }),
      execute: (input) => execute(richTextReadSchema.name, input),
    },
    [richTextEditSchema.name]: {
      description: EDIT_DESCRIPTION,
      inputSchema: jsonSchema(EDIT_INPUT),
      // `jsonSchema` without a validator tells the model the shape but doesn't check it, so
      // `execute` has to take the input as unknown.
      execute: (input) => execute(richTextEditSchema.name, input),
    },
  };
}

/** The model has done what it wanted: nothing is to come after that. */
export function hasAppliedEdits(step: StepResult<ToolSet> | undefined): boolean {
  // Without a step the list is empty and the answer is false. The length checks below are needed
  // because `every` is true for an empty list.
  const edits = step?.toolResults.filter(({ toolName }) => toolName === richTextEditSchema.name) ?? [];
  return (
    edits.length > 0 &&
    edits.every(({ output }) => {
      // An output without `operationResults` counts as not applied. One failed operation is enough
      // for false: results of true, true in one call and true, false in another leave the model
      // its turn to mend.
      const { operationResults = [] } = output as Partial<RichTextEditResult>;
      return operationResults.length > 0 && operationResults.every(({ success }) => success);
    })
  );
}
