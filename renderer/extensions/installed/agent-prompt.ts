/** For AI coding tools: all that they have to know to write a plugin. */
export const AGENT_PROMPT = `Build a plugin for Orvo, a note taker for lectures and meetings. Ask me first what it should do.

A plugin is a folder with a manifest.json and a web page. It needs no build step: plain HTML, CSS and JavaScript are enough. It runs in a window of its own, without any network: bundle every script, style, font and picture.

manifest.json:
{
  "id": "com.example.my-plugin",      letters, digits and single . _ + - between them
  "version": "1.0.0",
  "name": "My plugin",
  "description": "What it does, in one line",
  "author": "My name",
  "icon": "icon.png",                 optional, a file of the folder
  "entry": "index.html",
  "permissions": ["notes:read"],      only what it needs
  "sdkVersion": "1.0.0",
  "locales": { "ko": { "name": "…", "description": "…" } }   optional
}

The page has a global object "orvo". Every member answers with a promise, and fails with a readable message. Notes, folders and components are named by numbers. The permission stands in brackets:
- orvo.storage.get(key), set(key, value), delete(key), list() [storage]: JSON values that stay on this computer.
- orvo.state.getActiveNoteSummary() [appState:read]: the note on screen, or null.
- orvo.events.subscribe(name, callback) [events:subscribe] answers with a function that ends it. Names: noteCreated, noteUpdated, noteDeleted, componentUpdated, transcriptUpdated, folderCreated, folderUpdated, folderDeleted, recordingStatusChanged, activeNoteChanged, settingChanged. The events about notes, components, transcripts and folders tell only what plugins change, not what the user does.
- orvo.notes.list({ query, folderId, limit }), listFolders(), getContent(noteId) → { id, title, transcript, memo, summary }, getMemo({ noteId }) → { markdown }, listComponents({ noteId }), getComponent({ componentId }) [notes:read].
- orvo.notes.create({ title, folderId }), update({ noteId, title, status, folderId }), delete({ noteId }), setMemo({ noteId, markdown }), setSummary({ noteId, markdown }), appendTranscriptLine({ noteId, text, startMs, endMs, speaker }), upsertComponent({ noteId, componentType: "memo" | "summary", title, contentText, componentId, displayOrder }), deleteComponent({ componentId }) [notes:write]. Read a memo before you change it: what you haven't read stays in it.
- orvo.notes.select({ noteId }) [notes:select] shows a note.
- orvo.folders.create({ name, parentId }), rename({ folderId, name }), move({ folderId, parentId }), delete({ folderId }) [folders:write].
- orvo.recording.start({ noteId }), stop(), getStatus() → { status, noteId, durationMs } [recording:control].
- orvo.ai.complete({ requestId, messages, temperature, maxTokens, tools }) → { text, finishReason, toolCalls }, orvo.ai.summarize({ noteId, model: "auto", outputLanguage, style }) → { noteId, text }, orvo.ai.models.list() [ai:chat]. Messages are those of the chat completions API.
- orvo.ai.stream({ requestId, endpoint: "chat.completions", model: "auto", method: "POST", headers: {}, body }, { onStart, onChunk, onEnd, onError }) → { cancel } [ai:chat]: body is a chat completions request as JSON text, chunks are the bytes of its event stream.
- orvo.files.list({ noteId }), read({ fileId }) → { fileName, mimeType, sizeBytes, data } [files:read]; attach({ noteId, fileName, data, componentType: "slides" | "recording" | "video" }), delete({ componentId }) [files:write]. data is a Uint8Array.
- orvo.transcription.transcribeFile({ requestId, filePath, language, diarization }, handlers), transcribeNote({ requestId, noteId }, handlers) → { cancel } [transcription:run]; handlers: onStart, onSegment, onProgress, onEnd({ segments }), onError({ code, message }).
- orvo.settings.get(key), list() [settings:read]: theme, language, transcription.lectureLanguage, transcription.diarizationEnabled, transcription.includeSystemAudio.

Links, downloads and new windows don't open from a plugin. To try it: in Orvo under Plugins choose "Install from a file", then the folder's manifest.json, and turn the plugin on. Installing again takes the changes over.`;
