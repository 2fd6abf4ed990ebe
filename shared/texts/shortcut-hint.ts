const KEYCAPS: Readonly<Record<string, { mac: string; other: string }>> = {
  cmd: { mac: '⌘', other: 'Ctrl' },
  shift: { mac: '⇧', other: 'Shift' },
};

/** A button's tooltip with its keys, such as "Bold (⌘+B)" on a Mac and "Bold (Ctrl+B)" elsewhere. */
export function withShortcut(label: string, keys: readonly string[], isMac: boolean): string {
  const keycaps = keys.map((key) => KEYCAPS[key]?.[isMac ? 'mac' : 'other'] ?? key.toUpperCase());
  return `${label} (${keycaps.join('+')})`;
}
