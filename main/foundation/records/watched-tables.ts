/** The tables that windows show something of; a change of another one is nobody's business. */
export const DESKTOP_SYNC_WATCHED_TABLE_NAMES: readonly string[] = [
  'folders',
  'file_refs',
  'file_ref_local_files',
  'lecture_notes',
  'note_components',
  'chat_sessions',
  'chat_messages',
  'channels',
  'channel_members',
  'workspaces',
  'workspace_members',
  'speaker_profiles',
  'speaker_voiceprints',
  'note_transcription_context',
];
