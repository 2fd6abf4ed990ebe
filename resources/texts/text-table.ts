/** One namespace of interface texts in one language: texts by key, or sections of texts. */
export interface TextTable {
  readonly [key: string]: string | TextTable;
}

/**
 * The same table in another language: exactly the English keys, each with a text of its own.
 * A forgotten or misspelt key is a type error.
 */
export type Translation<English> = {
  readonly [Key in keyof English]: English[Key] extends string ? string : Translation<English[Key]>;
};
