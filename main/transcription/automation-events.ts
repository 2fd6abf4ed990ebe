/** What automations wait for. There are none yet, so nobody listens. */
export async function emitAutomationEvent(_trigger: 'recording.ended', _noteId: string): Promise<void> {}
