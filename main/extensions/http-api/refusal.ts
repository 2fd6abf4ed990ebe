import { OutsideCallRefusedError } from '#bridge/server/caller.ts';

/** Ends a call with words that tell the agent what to do instead. */
export function refuse(words: string): never {
  throw new OutsideCallRefusedError(words);
}
