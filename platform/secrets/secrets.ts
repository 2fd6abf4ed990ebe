/** Keeps keys and tokens unreadable for everybody but this user's programs. */
export interface Secrets {
  /** Seals a text for storing. Throws when it can't: the caller then stores nothing, never the text itself. */
  seal(text: string): string;
  /** Null for what was sealed elsewhere, was changed since, or never was sealed. */
  open(sealed: string): string | null;
  /** Whether a text is a sealed one, by its look. */
  isSealed(text: string): boolean;
}
