/** The kinds of files that notes can be made of: exports of other note takers, and texts. */
export const IMPORTABLE_EXTENSIONS: readonly string[] = ['csv', 'zip', 'txt', 'md', 'markdown'];

export function isImportable(fileName: string): boolean {
  const [, extension = ''] = /\.([^.]+)$/.exec(fileName) ?? [];
  return IMPORTABLE_EXTENSIONS.includes(extension.toLowerCase());
}
