/*
 * Reads and writes the tables speaker_profiles and speaker_voiceprints. A voiceprint row is
 * inserted without a link, may then be given a suggested profile, and is linked once
 * linkVoiceprint stores a profile id together with its source. Links and suggestions go through
 * change, which finds the row by note and canonical speaker label and does nothing when there is
 * none, so voiceprints have to be stored first. getGalleries turns the linked rows of one model
 * into the exemplars that new voices are matched against. Embeddings are stored as raw bytes and
 * become Float32Array again on reading.
 */
import type {
  LinkedRecording,
  SpeakerLinkSource,
  SpeakerProfile,
  SpeakerProfileSummary,
} from '#bridge/contract/speaker-profiles.ts';
import { activeRowSql } from '#main/database/access-filters.ts';
import type { SqlValue } from '#main/database/store/data-store.ts';
import {
  insertSql,
  readAll,
  readFirst,
  type SqlFragment,
  sql,
  valuesSql,
  write,
} from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { canonicalSpeakerId } from '#shared/transcript/speakers.ts';
import { chooseExemplars, type Voiceprint, type VoiceprintGallery } from './voice-matching.ts';

/**
 * Voices known over notes, and how each recording heard its speakers. They never leave the device. A note's rows keep
 * the speaker labels as the recogniser gave them; speakers are looked up by what the label means.
 */

interface ProfileRow {
  id: string;
  name: string;
  is_me: number;
}

interface VoiceprintRow {
  id: string;
  /**
   * The label as stored, which may be written differently from the one asked for, so compare it
   * through canonicalSpeakerId.
   */
  speaker_id: string;
  profile_id: string | null;
  /**
   * Goes with profile_id: linking sets both, and unlinking or deleting the profile clears both.
   */
  source: SpeakerLinkSource | null;
  suggested_profile_id: string | null;
  /**
   * Stored as 0 or 1. It hides the suggestion while suggested_profile_id stays in the row.
   */
  suggestion_dismissed: number;
}

export interface RecognitionRow extends Omit<VoiceprintRow, 'id'> {
  /** Of the suggested profile. */
  suggested_name: string | null;
}

const profileOf = ({ id, name, is_me }: ProfileRow): SpeakerProfile => ({ id, name, isMe: is_me === 1 });

// ── Profiles ──────────────────────────────────────────────────────────────────────────────────────────────────

export async function createProfile(name: string, isMe = false): Promise<SpeakerProfile> {
  const id = createUuidV7();
  await write(getDataStore(), insertSql('speaker_profiles', { id, name, is_me: isMe ? 1 : 0 }));
  const created = await getProfile(id);
  if (!created) throw new Error('Failed to create speaker profile');
  return created;
}

export async function getProfile(id: string): Promise<SpeakerProfile | null> {
  const row = await readFirst<ProfileRow>(
    getDataStore(),
    sql`SELECT id, name, is_me FROM speaker_profiles WHERE id = ${id}`,
  );
  return row && profileOf(row);
}

/**
 * Names must be equal to the stored ones, and several profiles may share a name, so a caller has
 * to tell them apart by something else, as linkNamedSpeakers does by the colour made from the id.
 */
export async function findProfilesNamed(names: readonly string[]): Promise<SpeakerProfile[]> {
  const rows = await readAll<ProfileRow>(
    getDataStore(),
    sql`SELECT id, name, is_me FROM speaker_profiles WHERE name IN ${valuesSql(names)} ORDER BY id`,
  );
  return rows.map(profileOf);
}

/** The user's own voice. */
export async function ensureMeProfile(): Promise<SpeakerProfile> {
  const read = () =>
    readFirst<ProfileRow>(
      getDataStore(),
      sql`SELECT id, name, is_me FROM speaker_profiles WHERE is_me = 1 ORDER BY id LIMIT 1`,
    );
  // Once the profile exists, this read answers without a write transaction.
  const known = await read();
  if (known) return profileOf(known);
  // Two windows may ask at the same time.
  return getDataStore().writeTransaction(async () => {
    // Read again inside the transaction, since another caller may have created the profile after
    // the first read; without it there could be two.
    const row = await read();
    // The name starts empty. Until the user gives one, matches with this profile are stored as
    // suggestions that getRecognitionState leaves out.
    return row ? profileOf(row) : createProfile('', true);
  });
}

/** The user's own first, then by name. */
export async function listProfiles(): Promise<SpeakerProfileSummary[]> {
  await ensureMeProfile();
  // The left join keeps profiles without voiceprints. Counting voice.id gives 0 for them, where
  // count(*) would give 1, and coalesce turns their missing sum into 0 seconds.
  const rows = await readAll<ProfileRow & { recordings: number; seconds: number }>(
    getDataStore(),
    sql`SELECT profile.id, profile.name, profile.is_me,
        count(voice.id) AS recordings, coalesce(sum(voice.duration), 0) AS seconds
      FROM speaker_profiles profile LEFT JOIN speaker_voiceprints voice ON voice.profile_id = profile.id
      GROUP BY profile.id ORDER BY profile.is_me DESC, profile.name COLLATE NOCASE, profile.id`,
  );
  return rows.map((row) => ({
    ...profileOf(row),
    recordingCount: row.recordings,
    totalDuration: row.seconds,
  }));
}

/**
 * Stores the name as given; renameProfile trims and cuts it beforehand. An unknown id changes
 * nothing.
 */
export async function setProfileName(id: string, name: string): Promise<void> {
  await write(getDataStore(), sql`UPDATE speaker_profiles SET name = ${name} WHERE id = ${id}`);
}

/** Its voiceprints stay, and are nobody's. */
export async function deleteProfile(id: string): Promise<void> {
  await getDataStore().writeTransaction(async (transaction) => {
    // Both updates find their rows by the profile's id, so they have to run before the delete,
    // after which the rows no longer carry it.
    await write(transaction, sql`UPDATE speaker_voiceprints SET source = NULL WHERE profile_id = ${id}`);
    // A dismissal was about this profile. Left at 1, it would also hide a later suggestion of
    // somebody else.
    await write(
      transaction,
      sql`UPDATE speaker_voiceprints SET suggestion_dismissed = 0 WHERE suggested_profile_id = ${id}`,
    );
    await write(transaction, sql`DELETE FROM speaker_profiles WHERE id = ${id}`);
  });
}

// ── Voiceprints ───────────────────────────────────────────────────────────────────────────────────────────────

/**
 * Stores how a note's speakers sounded. A further recording in the note adds speakers, and leaves the earlier ones with
 * their links alone; with `wholeNote` the lines of the earlier ones are gone, and so are they.
 */
export async function replaceVoiceprintsForNote(
  noteId: string,
  voiceprints: readonly Voiceprint[],
  modelId: string,
  { wholeNote = false } = {},
): Promise<void> {
  // Labels are compared in canonical form, so a stored SPEAKER_0 is replaced when SPEAKER_00 is
  // brought.
  const brought = new Set(voiceprints.map(({ speakerId }) => canonicalSpeakerId(speakerId)));
  await getDataStore().writeTransaction(async (transaction) => {
    const stored = await readVoiceprintRows(noteId);
    // With SPEAKER_0 and SPEAKER_01 stored, and SPEAKER_01 and SPEAKER_02 brought, the row of
    // SPEAKER_01 is replaced and that of SPEAKER_0 stays. A replaced row takes its link and
    // suggestion with it, so speakers whose links should stay must not be among the voiceprints.
    const replaced = stored.filter(
      ({ speaker_id }) => wholeNote || brought.has(canonicalSpeakerId(speaker_id)),
    );
    const ids = valuesSql(replaced.map(({ id }) => id));
    await write(transaction, sql`DELETE FROM speaker_voiceprints WHERE id IN ${ids}`);
    for (const { speakerId, embedding, duration, cohesion } of voiceprints) {
      // The bytes are taken with offset and length because the embedding may be a view into a
      // larger buffer, whose other bytes must not be stored.
      const row = {
        id: createUuidV7(),
        note_id: noteId,
        speaker_id: speakerId,
        embedding: new Uint8Array(embedding.buffer, embedding.byteOffset, embedding.byteLength),
        duration,
        cohesion,
        model_id: modelId,
      };
      await write(transaction, insertSql('speaker_voiceprints', row));
    }
  });
}

/**
 * A Float32Array over a buffer has to begin at a multiple of four bytes, and the blob may be a
 * view that doesn't. Eight bytes give two numbers; a length that four doesn't divide throws.
 */
function readEmbedding(blob: Uint8Array): Float32Array {
  // A copy begins where numbers may begin.
  return new Float32Array(Uint8Array.from(blob).buffer);
}

/** One for each profile, also for those whose voice isn't known yet. */
export async function getGalleries(modelId: string): Promise<VoiceprintGallery[]> {
  const profiles = await readAll<Omit<ProfileRow, 'name'>>(
    getDataStore(),
    sql`SELECT id, is_me FROM speaker_profiles ORDER BY id`,
  );
  // Embeddings of another model can't be compared with these, so a profile linked only under
  // another model gets no exemplars here. The fixed order hands chooseExemplars the same list each
  // time.
  const linked = await readAll<{
    profile_id: string;
    embedding: Uint8Array;
    duration: number;
    cohesion: number;
    source: SpeakerLinkSource | null;
  }>(
    getDataStore(),
    sql`SELECT profile_id, embedding, duration, cohesion, source FROM speaker_voiceprints
      WHERE profile_id IS NOT NULL AND model_id = ${modelId} ORDER BY created_at, id`,
  );
  const byProfile = Map.groupBy(linked, ({ profile_id }) => profile_id);
  // Built from the profiles rather than from the linked rows, so that a profile without
  // voiceprints still gets a gallery, with nothing to choose exemplars from.
  return profiles.map(({ id, is_me }) => ({
    profileId: id,
    isMe: is_me === 1,
    exemplars: chooseExemplars(
      (byProfile.get(id) ?? []).map(({ embedding, duration, cohesion, source }) => ({
        embedding: readEmbedding(embedding),
        duration,
        cohesion,
        source: source ?? 'confirmed',
      })),
    ),
  }));
}

function readVoiceprintRows(noteId: string): Promise<VoiceprintRow[]> {
  return readAll(
    getDataStore(),
    sql`SELECT id, speaker_id, profile_id, source, suggested_profile_id, suggestion_dismissed
      FROM speaker_voiceprints WHERE note_id = ${noteId}`,
  );
}

export async function getVoiceprintsOfNote(noteId: string, modelId: string): Promise<Voiceprint[]> {
  const rows = await readAll<Omit<Voiceprint, 'embedding'> & { embedding: Uint8Array }>(
    getDataStore(),
    sql`SELECT speaker_id AS speakerId, embedding, duration, cohesion FROM speaker_voiceprints
      WHERE note_id = ${noteId} AND model_id = ${modelId}`,
  );
  return rows.map((row) => ({ ...row, embedding: readEmbedding(row.embedding) }));
}

/**
 * The comparison happens here and not in SQL, since the canonical form is worked out in code:
 * asking for SPEAKER_00 also finds a row stored as SPEAKER_0.
 */
export async function findVoiceprintRow(noteId: string, speakerId: string): Promise<VoiceprintRow | null> {
  const wanted = canonicalSpeakerId(speakerId);
  const rows = await readVoiceprintRows(noteId);
  return rows.find(({ speaker_id }) => canonicalSpeakerId(speaker_id) === wanted) ?? null;
}

/**
 * A speaker without a voiceprint is passed over silently. That happens when somebody is named
 * while the recording still runs; linkNamedSpeakers makes up for it once the voiceprints are
 * stored.
 */
async function change(noteId: string, speakerId: string, assignments: SqlFragment): Promise<void> {
  const row = await findVoiceprintRow(noteId, speakerId);
  if (!row) return;
  await write(getDataStore(), sql`UPDATE speaker_voiceprints SET ${assignments} WHERE id = ${row.id}`);
}

/**
 * Clears the suggestion too, so that a linked row has no open question left.
 */
export function linkVoiceprint(
  noteId: string,
  speakerId: string,
  profileId: string,
  source: SpeakerLinkSource,
): Promise<void> {
  return change(
    noteId,
    speakerId,
    sql`profile_id = ${profileId}, source = ${source}, suggested_profile_id = NULL, suggestion_dismissed = 0`,
  );
}

/**
 * The earlier suggestion doesn't come back, because linkVoiceprint had cleared it.
 */
export function unlinkVoiceprint(noteId: string, speakerId: string): Promise<void> {
  return change(noteId, speakerId, sql`profile_id = NULL, source = NULL`);
}

/**
 * Leaves suggestion_dismissed as it is, so a row that was dismissed before stays hidden.
 */
export function setSuggestion(noteId: string, speakerId: string, profileId: string): Promise<void> {
  return change(noteId, speakerId, sql`suggested_profile_id = ${profileId}`);
}

export function dismissSuggestion(noteId: string, speakerId: string): Promise<void> {
  return change(noteId, speakerId, sql`suggestion_dismissed = 1`);
}

/**
 * Rows without a suggestion are kept by the left join and have null as suggested_name. Labels come
 * back as stored; callers make them canonical.
 */
export function getRecognitionRows(noteId: string): Promise<RecognitionRow[]> {
  return readAll(
    getDataStore(),
    sql`SELECT voice.speaker_id, voice.profile_id, voice.source, voice.suggested_profile_id,
        voice.suggestion_dismissed, profile.name AS suggested_name
      FROM speaker_voiceprints voice LEFT JOIN speaker_profiles profile ON profile.id = voice.suggested_profile_id
      WHERE voice.note_id = ${noteId} ORDER BY voice.created_at, voice.id`,
  );
}

// ── Over all notes ────────────────────────────────────────────────────────────────────────────────────────────

const LIVE_NOTE = sql`LEFT JOIN lecture_notes note ON note.id = voice.note_id AND ${activeRowSql('note')}`;

export async function getLinkedRecordings(profileId: string): Promise<LinkedRecording[]> {
  // The condition for a live note is part of the join, not of WHERE, so the recording of a deleted
  // note is still listed, with an empty title.
  const rows = await readAll<Record<string, SqlValue>>(
    getDataStore(),
    sql`SELECT voice.note_id AS noteId, coalesce(note.title, '') AS noteTitle, voice.speaker_id AS speakerId,
        voice.source, voice.duration, voice.created_at AS createdAt
      FROM speaker_voiceprints voice ${LIVE_NOTE}
      WHERE voice.profile_id = ${profileId} ORDER BY voice.created_at DESC, voice.id DESC`,
  );
  // The cast checks nothing: the aliases in the query have to match the fields of LinkedRecording.
  return rows as unknown as LinkedRecording[];
}

export async function getLinkedNoteIds(profileId: string): Promise<string[]> {
  const rows = await readAll<{ note_id: string }>(
    getDataStore(),
    sql`SELECT DISTINCT note_id FROM speaker_voiceprints WHERE profile_id = ${profileId} ORDER BY note_id`,
  );
  return rows.map(({ note_id }) => note_id);
}

export interface VoiceMapRow extends Voiceprint {
  noteId: string;
  profileId: string | null;
  source: SpeakerLinkSource | null;
  suggestedProfileId: string | null;
  suggestionDismissed: boolean;
  modelId: string;
  noteTitle: string;
  createdAt: string;
}

/** Oldest first. */
export async function getVoiceprintsForMap(): Promise<VoiceMapRow[]> {
  const rows = await readAll<
    Omit<VoiceMapRow, 'embedding' | 'suggestionDismissed'> & {
      embedding: Uint8Array;
      suggestionDismissed: number;
    }
  >(
    getDataStore(),
    sql`SELECT voice.note_id AS noteId, voice.speaker_id AS speakerId, voice.embedding, voice.duration,
        voice.cohesion, voice.profile_id AS profileId, voice.source,
        voice.suggested_profile_id AS suggestedProfileId, voice.suggestion_dismissed AS suggestionDismissed,
        voice.model_id AS modelId, coalesce(note.title, '') AS noteTitle, voice.created_at AS createdAt
      FROM speaker_voiceprints voice ${LIVE_NOTE} ORDER BY voice.created_at, voice.id`,
  );
  // The spread comes first, so that the converted embedding and flag replace the raw bytes and the
  // 0 or 1.
  return rows.map((row) => ({
    ...row,
    embedding: readEmbedding(row.embedding),
    suggestionDismissed: row.suggestionDismissed === 1,
  }));
}
