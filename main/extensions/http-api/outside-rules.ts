/*
 * Decides whether a call from outside may go ahead with the arguments it brings. checkOutsideCall
 * first puts storage operations through the settings check, then looks the operation up in a table
 * of rules. A rule refuses by throwing and lets the call pass by returning, so an operation
 * without an entry passes this step.
 */
import type { OperationName } from '#bridge/contract/contract.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import {
  checkAudioPair,
  checkComponentUpdate,
  checkDuplicate,
  checkFileUpdate,
  checkNewComponent,
} from './component-rules.ts';
import { refuse } from './refusal.ts';
import { checkSettingsCall } from './settings-rules.ts';

/** What of an open operation stays inside all the same. The rules run before it, so a refused call changes nothing. */

type Rule = (args: readonly unknown[]) => void | Promise<void>;

const OUTSIDE_NOTE_FIELDS = ['title', 'lecture_date', 'status', 'folder_id', 'is_favorite'];

const refuseToDeleteTeam = () =>
  refuse('Deleting a workspace or a team cannot be undone, so it is done in Orvo.');

const RULES: { readonly [Name in OperationName]?: Rule } = {
  'workspaces:action': ([, action]) => {
    if (action === 'delete' || action === 'delete_team') refuseToDeleteTeam();
  },
  'teamspaces:delete': refuseToDeleteTeam,
  'lectureNotes:update': ([, changes]) => {
    const isOutside = (field: string) => OUTSIDE_NOTE_FIELDS.includes(field);
    // One foreign field refuses the whole update: { title, content } fails on content and the
    // title isn't changed either. An empty object passes, and so does anything that is no plain
    // object.
    if (isPlainObject(changes) && !Object.keys(changes).every(isOutside)) {
      refuse(`From outside Orvo a note update takes only ${OUTSIDE_NOTE_FIELDS.join(', ')}.`);
    }
  },
  'noteComponents:update': checkComponentUpdate,
  'noteComponents:create': ([component]) => checkNewComponent([component]),
  'noteComponents:createWithFile': checkNewComponent,
  'noteComponents:updateFile': checkFileUpdate,
  'noteComponents:delete': checkAudioPair,
  'noteComponents:duplicate': checkDuplicate,
};

export async function checkOutsideCall(operation: string, args: readonly unknown[]): Promise<void> {
  // The settings check reads the first argument as a namespace, so getNamespaces has to go around
  // it.
  if (operation.startsWith('storage:') && operation !== 'storage:getNamespaces') {
    checkSettingsCall(operation, args);
  }
  // Awaited because a rule may be asynchronous, and its refusal must reach the caller before the
  // operation runs.
  await RULES[operation as OperationName]?.(args);
}
