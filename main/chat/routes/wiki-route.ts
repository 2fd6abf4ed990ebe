/*
 * Keeps the route that answers wiki chats; until `connectWikiChats` has set it, asking for it
 * throws `unavailable`, and a later call replaces it.
 */
import { CodedError } from '#shared/coded-error.ts';
import type { AnswerRoute } from './route.ts';

let answerFromWiki: AnswerRoute | undefined;

/** The wiki answers the chats about it. */
export function connectWikiChats(route: AnswerRoute): void {
  answerFromWiki = route;
}

export function getWikiRoute(): AnswerRoute {
  if (!answerFromWiki) throw new CodedError('unavailable');
  return answerFromWiki;
}
