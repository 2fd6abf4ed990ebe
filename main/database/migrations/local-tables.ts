/*
 * Creates the tables for plugins, speakers, pending removals and quarantined uploads, each group
 * in a function that doesn't depend on the others. Within a group the tables come first, because
 * SQLite refuses an index or trigger on a table that doesn't exist.
 */
import type { DatabaseSync } from 'node:sqlite';
import { createIndexSql, TABLES, TRIGGERS } from '../schema/schema.ts';
import {
  createFileRefUploadQuarantineTableSql,
  createPendingSyncRemovalsTableSql,
  createSpeakerVoiceprintsTableSql,
} from './earlier-tables.ts';

/** Tables that came later and never leave the device. */

export function addPluginTables(database: DatabaseSync): void {
  database.exec(TABLES.installed_plugins);
  database.exec(TABLES.plugin_storage);
  database.exec(createIndexSql('idx_plugin_storage_plugin_id'));
  database.exec(TRIGGERS.installed_plugins_updated_at);
  database.exec(TRIGGERS.plugin_storage_updated_at);
}

export function addSpeakerTables(database: DatabaseSync): void {
  database.exec(TABLES.speaker_profiles);
  // Taken from `earlier-tables.ts`, not from `TABLES`, so a change to today's schema doesn't by
  // itself change this step.
  database.exec(createSpeakerVoiceprintsTableSql());
  database.exec(createIndexSql('idx_speaker_voiceprints_profile_id'));
  database.exec(createIndexSql('idx_speaker_voiceprints_note_id'));
}

export function addPendingRemovals(database: DatabaseSync): void {
  database.exec(createPendingSyncRemovalsTableSql());
}

export function addUploadQuarantine(database: DatabaseSync): void {
  database.exec(createFileRefUploadQuarantineTableSql());
}
