/**
 * What failures are told apart by, in the core, in windows and by programs from outside. A code once given keeps its
 * meaning.
 */
export const ERROR_CODES = [
  // Accounts
  'account_store_unavailable',
  'credentials_unavailable',
  'local_data_removal_active',
  'local_data_sign_out_required',
  'not_authenticated',
  'session_expired',
  'transfer_in_progress',
  'unsaved_text',

  // Notes and who may see them
  'channel_access_revoked',
  'component_not_found',
  'folder_access_revoked',
  'invalid_note_context',
  'note_access_revoked',
  'note_not_found',
  'note_trash_entry_missing',
  'note_trash_file_register_failed',
  'note_trash_unavailable',
  'note_work_active',
  'note_work_invalid_identity',
  'transcript_line_gone',
  'workspace_access_revoked',
  'workspace_update_required',

  // Moves to other spaces and accounts
  'content_not_found',
  'folder_not_found',
  'move_account_required',
  'move_contains_others_content',
  'move_inconsistent_scope',
  'move_shared_attachment_requires_copy',
  'move_source_not_found',
  'space_member_required',
  'space_not_found',
  'transfer_attachment_reference_missing',
  'workspace_member_required',

  // Pictures and files in texts
  'editor_media_account_unavailable',
  'editor_media_chat_unavailable',
  'editor_media_content_too_deep',
  'editor_media_note_scope_changed',
  'editor_media_note_unavailable',
  'editor_media_reference_changed',
  'invalid_editor_media_reference',
  'slides_without_text',

  // Keys for web services
  'api_key_invalid',
  'api_service_changed',
  'api_service_invalid',

  // The database
  'channel_schema_ambiguous_columns',
  'channel_schema_ambiguous_tables',

  // Recording and transcription
  'already_recording',
  'background_job_account_mismatch',
  'background_job_active',
  'background_job_work_mismatch',
  'gap_fill_account_changed',
  'operation_cancelled',
  'pipeline_restart_required',
  'recording_active',
  'recording_start_cancelled',
  'sound_device_gone',
  'AUDIO_IMPORT_SAME_FILE',
  'BACKGROUND_JOB_CANCELLED',
  'CLOUD_TRANSCRIPTION_AUTH_FAILED',
  'CLOUD_TRANSCRIPTION_CONFIGURATION_ERROR',
  'CLOUD_TRANSCRIPTION_INVALID_RESPONSE',
  'CLOUD_TRANSCRIPTION_NETWORK_ERROR',
  'CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED',
  'CLOUD_TRANSCRIPTION_REQUEST_REJECTED',
  'CLOUD_TRANSCRIPTION_SERVER_ERROR',
  'RECORDING_PERSISTENCE_FAILED',

  // Chats
  'chat_approval_outdated',
  'chat_request_active',
  'legacy_chat_readonly',
  'unavailable',
  'workspace_chat_model_unsupported',

  // Language models and what they write
  'model_catalog_not_ready',
  'INVALID_REQUEST',
  'LOGIN_REQUIRED',
  'MODEL_NOT_ALLOWED',
  'RATE_LIMITED',
  'RATE_LIMIT_EXCEEDED',
  'SERVER_ERROR',
  'CUSTOM_TITLE',
  'EXTRA_AI_DISABLED',
  'NO_TRANSCRIPT',
  'LOCAL_MODEL_STOPPED',
  'LOCAL_MODEL_TEXT_TOO_LONG',
  'CLAUDE_DISABLED',
  'CLAUDE_MODEL_UNAVAILABLE',
  'CLAUDE_REQUEST_FAILED',
  'SUMMARY_ABORTED',
  'SUMMARY_ALREADY_RUNNING',
  'SUMMARY_COMPONENT_MISSING',
  'SUMMARY_CONTENT_CONFLICT',
  'SUMMARY_EMPTY_RESULT',
  'SUMMARY_REPLY_INCOMPLETE',
  'SUMMARY_SAVE_FAILED',
] as const;

/**
 * The union of the texts above, which stay literal types only through "as const"; without it this
 * would be string, and a misspelt code would compile. A new code needs only its line in the list:
 * errorCodeOf checks against a set made from the same list, so type and runtime check can't drift
 * apart. Case counts: "RATE_LIMITED" is a code, "rate_limited" isn't, and a file system's "ENOENT"
 * gives undefined. As errorCodeOf also takes a bare text for a code, an entry that is a common
 * word, such as "unavailable", matches whenever exactly that text is passed to it.
 */
export type ErrorCode = (typeof ERROR_CODES)[number];
