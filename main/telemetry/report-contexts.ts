/** What is going on in the program, by subject. Every error report carries it. */
const contexts = new Map<string, Record<string, unknown>>();

/** Null: it is over. */
export function setErrorReportContext(name: string, context: Record<string, unknown> | null): void {
  if (context) contexts.set(name, context);
  else contexts.delete(name);
}

export const errorReportContexts = (): Record<string, Record<string, unknown>> =>
  Object.fromEntries(contexts);
