import type { AiSuggestionStatus, AiSuggestionView } from '#shared/notes/meeting-notes.ts';
import type { MeetingNotesCollabSession } from './collab-session.ts';

interface SuggestionMeta {
  /** Of the document, when the AI made the suggestion or last changed it. */
  creationRevision: number;
  status: AiSuggestionStatus;
  updatedAt: number;
}

/** Follows how the suggestions of one open document stand, for the windows that show them. */
export class SuggestionReviews {
  readonly #session: MeetingNotesCollabSession;
  #known: ReadonlyMap<string, SuggestionMeta> = new Map();

  constructor(session: MeetingNotesCollabSession) {
    this.#session = session;
  }

  /** The document holds what the user has yet to decide on. */
  get isPending(): boolean {
    return this.#known.size > 0;
  }

  /** Tells whether anything is new. */
  synchronize(): boolean {
    const { suggestions } = this.#session.tools;
    if (suggestions.size === 0 && !this.isPending) return false;
    const statuses = suggestions.statuses();
    const before = this.#known;
    let hasChanged = suggestions.size !== before.size;
    const entries = suggestions.all().map(({ id, updatedAt }): [string, SuggestionMeta] => {
      const known = before.get(id);
      const status = statuses.get(id) ?? 'stale';
      const isSame = known?.updatedAt === updatedAt;
      if (isSame && known.status === status) return [id, known];
      hasChanged = true;
      return [
        id,
        { status, updatedAt, creationRevision: isSame ? known.creationRevision : this.#session.revision },
      ];
    });
    this.#known = new Map(entries);
    return hasChanged;
  }

  views(): AiSuggestionView[] {
    return this.#session.tools.suggestions.all().map((suggestion) => {
      const { id, type, anchorNodeId, insertedNodeIds, appliedSnapshot, createdAt, updatedAt } = suggestion;
      const known = this.#known.get(id);
      return {
        id,
        type,
        anchorNodeId,
        insertedNodeIds: [...insertedNodeIds],
        renderSnapshot: appliedSnapshot,
        status: known?.status ?? 'active',
        creationRevision: known?.creationRevision ?? this.#session.revision,
        createdAt,
        updatedAt,
      };
    });
  }
}
