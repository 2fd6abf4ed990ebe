import type { Migration } from '../migration.ts';

/**
 * Every migration in the order it runs. A new database starts with the latest schema and records all of these
 * versions as done, so an entry may never be added in the middle or renumbered.
 */
export const MIGRATIONS: readonly Migration[] = [
  {
    version: 1,
    name: 'make lecture_notes.folder_id nullable',
    disableForeignKeys: true,
    apply: notWrittenYet,
  },
  { version: 2, name: 'remove folders.display_order', disableForeignKeys: true, apply: notWrittenYet },
  { version: 3, name: 'remove lecture_notes.display_order', disableForeignKeys: true, apply: notWrittenYet },
  {
    version: 4,
    name: 'add slide_summary note component type',
    disableForeignKeys: true,
    apply: notWrittenYet,
  },
  { version: 5, name: 'add chat sessions and messages tables', apply: notWrittenYet },
  { version: 6, name: 'add chat_messages.is_aborted', apply: notWrittenYet },
  {
    version: 7,
    name: 'add meeting_notes note component type',
    disableForeignKeys: true,
    apply: notWrittenYet,
  },
  { version: 8, name: 'deduplicate summary note components', apply: notWrittenYet },
  { version: 9, name: 'migrate memo and meeting_notes content_text to slate json', apply: notWrittenYet },
  { version: 10, name: 'migrate summary content_text from markdown to slate json', apply: notWrittenYet },
  { version: 11, name: 'add local plugin registry and storage tables', apply: notWrittenYet },
  { version: 12, name: "add lecture_notes.type and mark existing notes as 'legacy'", apply: notWrittenYet },
  { version: 13, name: 'add slide_memo note component type', disableForeignKeys: true, apply: notWrittenYet },
  { version: 14, name: 'add folders.color_hue', apply: notWrittenYet },
  {
    version: 15,
    name: 'make chat_sessions.note_id nullable',
    disableForeignKeys: true,
    apply: notWrittenYet,
  },
  { version: 16, name: 'add chat_messages.attachments', apply: notWrittenYet },
  { version: 17, name: 'add AI SDK chat message JSON', apply: notWrittenYet },
  {
    version: 18,
    name: 'merge voice_note into note and tighten the type constraint',
    disableForeignKeys: true,
    apply: notWrittenYet,
  },
  { version: 19, name: 'add calendar event link columns to lecture_notes', apply: notWrittenYet },
  {
    version: 20,
    name: 'add slide_comment note component type',
    disableForeignKeys: true,
    apply: notWrittenYet,
  },
  { version: 21, name: 'make lecture_notes.title nullable', disableForeignKeys: true, apply: notWrittenYet },
  {
    version: 22,
    name: 'migrate synced entity ids to uuidv7 text',
    disableForeignKeys: true,
    apply: notWrittenYet,
  },
  { version: 23, name: 'rewrite historical chat message note ids to uuid', apply: notWrittenYet },
  { version: 24, name: 'clear unmapped historical chat message note ids', apply: notWrittenYet },
  { version: 25, name: 'migrate chat ids to uuidv7 text', disableForeignKeys: true, apply: notWrittenYet },
  { version: 26, name: 'repair transcript component ids and duplicates', apply: notWrittenYet },
  {
    version: 27,
    name: 'repair numeric text entity ids after uuid migration',
    disableForeignKeys: true,
    apply: notWrittenYet,
  },
  {
    version: 28,
    name: 'prepare desktop note schema for sync',
    disableForeignKeys: true,
    apply: notWrittenYet,
  },
  { version: 29, name: 'add desktop content compatibility metadata', apply: notWrittenYet },
  { version: 30, name: 'add speaker profiles and voiceprints (local-only)', apply: notWrittenYet },
  { version: 31, name: 'scope synced triggers to wire columns', apply: notWrittenYet },
  {
    version: 32,
    name: 'drop unique indexes on synced tables (they wedge PowerSync downloads)',
    apply: notWrittenYet,
  },
  { version: 33, name: 'add teamspaces: space_id on synced tables + teamspace tables', apply: notWrittenYet },
  {
    version: 34,
    name: 'teamspace ownership as membership role (add role, drop owner_user_id)',
    apply: notWrittenYet,
  },
  { version: 35, name: 'teamspaces.subscription_status', apply: notWrittenYet },
  { version: 36, name: 'add pending sync removals staging (mass-removal breaker)', apply: notWrittenYet },
  { version: 37, name: 'add local blob upload quarantine', apply: notWrittenYet },
  { version: 38, name: 'teamspaces.summary_settings for team summary templates', apply: notWrittenYet },
  { version: 39, name: 'add company metadata and team workspace relationship', apply: notWrittenYet },
  { version: 40, name: 'preserve sync revisions on unchanged writes', apply: notWrittenYet },
  { version: 41, name: 'add folders.keywords', apply: notWrittenYet },
];

function notWrittenYet(): never {
  throw new Error('This migration has no body yet');
}
