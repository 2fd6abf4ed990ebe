/** What the user wrote and no save has taken yet; a window tells the core about it before it closes. */
export interface UnsavedText {
  title: string;
  markdown: string;
}
