/** What a window is for. All of them load the same page; its address says which one it is. */
export type WindowKind = 'main' | 'recording-chip' | 'recording-preview' | 'meeting-alert' | 'plugin-shell';

export interface WindowQuery {
  kind: WindowKind;
  /** Of a meeting alert: what raised it, the title of its calendar event, and the program that the meeting is in. */
  context: string | undefined;
  event: string | undefined;
  app: string | undefined;
  /** Of a plugin's window: the plugin's name. */
  name: string;
}

function kindOf(query: string, view: string | null): WindowKind {
  if (query.includes('view=recording-chip')) return 'recording-chip';
  if (query.includes('view=recording-preview')) return 'recording-preview';
  return view === 'meeting-alert' || view === 'plugin-shell' ? view : 'main';
}

export function readWindowQuery(query: string): WindowQuery {
  const values = new URLSearchParams(query);
  return {
    kind: kindOf(query, values.get('view')),
    context: values.get('context') || undefined,
    event: values.get('event') || undefined,
    app: values.get('app') || undefined,
    name: values.get('name') ?? '',
  };
}
