/** How a screen asks for one of its texts: by key, with the values of the text's placeholders. */
export type TextLookup = (key: string, values?: Record<string, unknown>) => string;
