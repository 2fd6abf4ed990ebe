/** What a download takes, in the user's way of writing numbers. */
export const formatModelSize = (bytes: number, language: string): string =>
  new Intl.NumberFormat(language, { style: 'unit', unit: 'gigabyte', maximumFractionDigits: 1 }).format(
    bytes / 1e9,
  );
