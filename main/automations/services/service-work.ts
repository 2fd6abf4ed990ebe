/** A tool as its service lists it. */
export interface ServiceTool {
  readonly name: string;
  readonly description?: string | undefined;
  readonly inputSchema?: unknown;
  readonly annotations?: { readonly readOnlyHint?: boolean | undefined } | undefined;
}

export type ServiceWork<Result> = (
  tools: readonly ServiceTool[],
  /** Answers the tool's reply as a text. */
  call: (name: string, args: Record<string, unknown>) => Promise<string>,
) => Promise<Result> | Result;
