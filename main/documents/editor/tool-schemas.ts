/** The tools on a document as a model is told of them, in JSON Schema. */

export const richTextReadSchema = {
  name: 'richTextRead',
  description:
    'Returns the document as annotated HTML. Each block element has a data-node-id attribute; use these ids as targets of the edit tool. The response holds "content" (the HTML) and "nodeCount" (the number of top-level nodes). Call this tool first, before editing.',
  inputSchema: { type: 'object', properties: {}, required: [], additionalProperties: false },
} as const;

/**
 * The schema settles only the shape of a call. It requires type, target and content in every
 * operation and refuses other keys, but it can't tell whether an id still exists in the document.
 * An example is { type: 'insertAfter', target: 'a', content: '<p>x</p>' }, which puts a paragraph
 * behind block a. The target "doc" is the same word as WHOLE_DOCUMENT in suggestions.ts, so the
 * two have to change together. An empty list of operations fits the schema too, as no least number
 * is given.
 */
export const richTextEditSchema = {
  name: 'richTextEdit',
  description:
    'Edits the document. Each operation targets one node by its data-node-id, as the read tool returned it, and gives HTML: "replace" swaps the target for the content, "insertBefore" and "insertAfter" add the content before or after it. The target "doc" replaces the entire document. Read the document first to get the current ids. Operations apply in order. Node IDs remain stable across operations.',
  inputSchema: {
    type: 'object',
    properties: {
      operations: {
        type: 'array',
        items: {
          type: 'object',
          properties: {
            type: { type: 'string', enum: ['replace', 'insertBefore', 'insertAfter'] },
            target: {
              type: 'string',
              description: 'The data-node-id of the node to target, or "doc" to replace the entire document.',
            },
            content: {
              type: 'string',
              description:
                'The HTML to insert, using standard tags such as p, h1-h6, blockquote, strong, em, u, s, code.',
            },
          },
          required: ['type', 'target', 'content'],
          additionalProperties: false,
        },
      },
    },
    required: ['operations'],
    additionalProperties: false,
  },
} as const;
