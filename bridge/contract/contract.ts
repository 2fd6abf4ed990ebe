/**
 * Every domain of operations that a window may ask of the core, and of events that the core tells windows: a new one gets
 * its line here. This folder is the only place where their names are written: `domain:operation`, from the names below.
 *
 * `operation.ts` tells how a domain and its operations are declared; the windows' client makes each answer a promise.
 */

// biome-ignore-all lint/performance/noBarrelFile: this list is what puts all domains together
export { accounts, auth } from './accounts.ts';
export { actions } from './actions.ts';
export { agentConnections } from './agent-connections.ts';
export { claude, codex } from './agents.ts';
export { analytics } from './analytics.ts';
export { app } from './app.ts';
export { audioDevices, permissions } from './audio-devices.ts';
export { automations } from './automations.ts';
export { calendar } from './calendar.ts';
export { chat } from './chat.ts';
export { apiKeys, cliTools } from './chat-tools.ts';
export { contextMenu } from './context-menu.ts';
export { desktopSync } from './desktop-sync.ts';
export { editorMedia } from './editor-media.ts';
export { folders, sidebar } from './folders.ts';
export { hubspot } from './hubspot.ts';
export { ai, localModel, modelCatalog, usage } from './language-models.ts';
export { lectureNotes, noteTrash } from './lecture-notes.ts';
export { mcp } from './mcp.ts';
export { instagram, youtube } from './media-links.ts';
export { meetingAlert } from './meeting-alert.ts';
export { meetingNotes } from './meeting-notes.ts';
export { migration } from './migration.ts';
export type {
  AccountDomain,
  DomainName,
  EventName,
  EventPayload,
  Events,
  OperationArguments,
  OperationName,
  OperationResult,
  Operations,
} from './names.ts';
export { autoSummary, speakerSummaries } from './note-ai.ts';
export { noteComponents, slideMemos } from './note-components.ts';
export { notifications } from './notifications.ts';
export { notion } from './notion.ts';
export { onboarding } from './onboarding.ts';
export { pdfToolkit } from './pdf-toolkit.ts';
export { pluginMarketplace, pluginNotes, plugins } from './plugins.ts';
export { recording } from './recording.ts';
export { recordingChip } from './recording-chip.ts';
export { screenRecording } from './screen-recording.ts';
export { shares } from './shares.ts';
export { shortcuts } from './shortcuts.ts';
export { slack } from './slack.ts';
export { speakerProfiles } from './speaker-profiles.ts';
export { models } from './speech.ts';
export { speechInput } from './speech-input.ts';
export { storage } from './storage.ts';
export { study } from './study.ts';
export { support } from './support.ts';
export { teamspaces } from './teamspaces.ts';
export {
  backgroundTranscription,
  context,
  diarization,
  transcriptGaps,
  transcription,
} from './transcription.ts';
export { transcripts } from './transcripts.ts';
export { update } from './update.ts';
export { wiki } from './wiki.ts';
export { workspaces } from './workspaces.ts';
