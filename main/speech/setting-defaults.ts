/** The language of a lecture until the user chooses another. */
export const DEFAULT_TRANSCRIPTION_LANGUAGE = 'en';

/** What the keys of dictation are until the user chooses others. */
export function getDefaultQuickTranscribeShortcut(platform: NodeJS.Platform): string {
  return platform === 'darwin' ? 'Fn' : 'Control+Alt+Space';
}
