/**
 * The public pages of notes. Nothing is shared yet: there is no sign-in, so no page can exist.
 */

/** Takes the pages of deleted notes off the web. Failures are only reported; callers don't wait for it. */
export async function deleteSharesOfNotes(_noteIds: readonly string[]): Promise<void> {}
