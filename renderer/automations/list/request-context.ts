import type { BuilderContext } from '#shared/automations/builder.ts';

let waiting: BuilderContext | undefined;

/** What the next request from the list of automations is about: it was opened from a note. */
export function leaveRequestContext(context: BuilderContext): void {
  waiting = context;
}

export function takeRequestContext(): BuilderContext | undefined {
  const taken = waiting;
  waiting = undefined;
  return taken;
}
