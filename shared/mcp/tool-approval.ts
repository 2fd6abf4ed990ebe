/** What a tool says of itself. Whoever wrote it has to be believed, so it only counts where the user is asked more by it. */
export interface ToolHints {
  readonly readOnlyHint?: boolean | undefined;
  readonly destructiveHint?: boolean | undefined;
  readonly idempotentHint?: boolean | undefined;
  readonly openWorldHint?: boolean | undefined;
}

/** Whether a call of a connected service's tool waits for the user's yes: only what says that it just reads doesn't. */
export const mcpToolNeedsApproval = (tool: { readonly annotations?: ToolHints | undefined } | undefined) =>
  tool?.annotations?.readOnlyHint !== true || tool.annotations.destructiveHint === true;
