/** What stands in a window for the result of a tool that is too large for it. The stored message keeps the whole. */
export const RENDERER_TRUNCATED_TOOL_OUTPUT = { __orvoRendererState: 'tool-output-truncated' } as const;
export const RENDERER_TRUNCATED_TOOL_ERROR_TEXT = 'ORVO_TOOL_ERROR_OUTPUT_TRUNCATED';
