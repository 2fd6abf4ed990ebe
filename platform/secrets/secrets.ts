/** Keeps keys and tokens unreadable for everybody but this user's programs. */
export interface Secrets {
  /** Seals a text for storing. Throws when it can't: the caller then stores nothing, never the text itself. */
  seal(text: string): string;
  /** Null for what was sealed elsewhere, was changed since, or never was sealed. */
  open(sealed: string): string | null;
  /**
   * Whether anything can be sealed and opened now. Null from `open` means "lost" only while this is true: a key that
   * can't be read for the moment says nothing about what it sealed.
   */
  isAvailable(): boolean;
  /** Whether a text is a sealed one, by its look. */
  isSealed(text: string): boolean;
}
