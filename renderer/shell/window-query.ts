/** What a window is for: its page's address says it. The small windows above all others have a page of their own. */
export type WindowKind = 'main' | 'plugin-shell';

export interface WindowQuery {
  kind: WindowKind;
  /** Of a plugin's window: the plugin's name. */
  name: string;
}

export function readWindowQuery(query: string): WindowQuery {
  const values = new URLSearchParams(query);
  return {
    kind: values.get('view') === 'plugin-shell' ? 'plugin-shell' : 'main',
    name: values.get('name') ?? '',
  };
}
