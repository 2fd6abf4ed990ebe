/*
 * Keeps what is needed to turn a note into a Notion page: the parent page, the parts to include
 * and the state of the export. Being open and connected starts two independent loads, one for the
 * pages that can be searched and one for the parts that the note has. An export needs a chosen
 * parent and sends the selection along with translated section labels. Its outcome goes through
 * useOutcome, and a lost connection is handed back to useConnection.
 */
import { useEffect, useState } from 'react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import type { NotionSectionLabels, NotionTarget } from '#shared/sharing/integrations.ts';
import {
  SHARE_COMPONENT_KEYS,
  type ShareComponentKey,
  type ShareComponentSelection,
  type ShareNoteData,
} from '#shared/sharing/share-records.ts';
import { exportErrorKey } from '#shared/texts/export-errors.ts';
import type { DestinationDialogProps } from './destination-dialog.tsx';
import { useConnection } from './use-connection.ts';
import { useOutcome } from './use-outcome.ts';
import { useUnderWay } from './use-under-way.ts';

/** As many pages as one looks through. */
const PAGES_SHOWN = 50;
/** Nobody waits for the pages of half a word. */
const TYPING_PAUSE_MS = 250;

/**
 * Each part starts out selected, even one that the note lacks; `offered` tells separately which
 * parts there are.
 */
const ALL = Object.fromEntries(SHARE_COMPONENT_KEYS.map((key) => [key, true])) as ShareComponentSelection;

/**
 * Each name is both a key of the labels sent and the end of a text key: `memo` is read from
 * `section.memo`.
 */
const LABELS = [
  'summary',
  'note',
  'transcript',
  'memo',
  'slides',
  'speaker',
  'slideFile',
  'slideMemo',
  'slideComments',
] as const satisfies readonly (keyof NotionSectionLabels)[];

export type NotionExport = ReturnType<typeof useNotionExport>;

/** The page that one note becomes. It outlives the closed dialog. */
export function useNotionExport(dialog: DestinationDialogProps) {
  const { target, open } = dialog;
  const { succeed, fail } = useOutcome(dialog);
  const t = useTextLookup('notion');
  const { id: noteId, accountId } = target;
  const { notion, shares } = useAccountDataApi(accountId);
  const { openLoginForm } = useUser();
  const connection = useConnection('notion', notion, open);
  const [query, setQuery] = useState('');
  const [pages, setPages] = useState<readonly NotionTarget[]>();
  const [hasFailed, setFailed] = useState(false);
  const [parent, setParent] = useState<NotionTarget>();
  const [offered, setOffered] = useState<readonly ShareComponentKey[]>([]);
  const [selection, setSelection] = useState(ALL);
  const [useTabs, setUseTabs] = useState(true);
  const [isExporting, whileExporting] = useUnderWay('notion', target);
  const [error, setError] = useState<string>();
  const isShown = open && connection.status?.connected === true;

  useEffect(() => {
    if (!isShown) return;
    // Clearing the timer stops only a search that hasn't begun. This flag drops the answer of one
    // already on its way: after "pl" and then "plan", a late answer for "pl" changes nothing.
    let isOld = false;
    const timer = setTimeout(
      async () => {
        const answer = await notion
          .searchTargets({ query: query.trim(), pageSize: PAGES_SHOWN })
          .catch(() => ({ success: false, targets: [] }));
        if (isOld) return;
        // A failed search also gives an empty list, so this flag is what sets it apart from a
        // search without matches.
        setFailed(!answer.success);
        setPages(answer.targets);
      },
      query ? TYPING_PAUSE_MS : 0,
    );
    return () => {
      isOld = true;
      clearTimeout(timer);
    };
  }, [isShown, notion, query]);

  useEffect(() => {
    if (!isShown) return;
    setError(undefined);
    shares.collect(noteId).then(
      (note) => setOffered(note ? partsOf(note) : []),
      (failure) => console.error('Failed to load what can go to Notion:', failure),
    );
  }, [isShown, shares, noteId]);

  const send = async () => {
    if (!parent) return;
    setError(undefined);
    // Audio is taken out of the selection, in line with partsOf, which doesn't offer it.
    const { audio: _, ...selectedComponents } = selection;
    const sectionLabels = Object.fromEntries(
      // The core fills the numbers in.
      LABELS.map((label) => [label, t(`section.${label}`, { skipInterpolation: true })]),
    );
    const answer = await whileExporting(() =>
      notion
        .exportNote(noteId, { parentPageId: parent.id, useTabs, sectionLabels, selectedComponents })
        .catch((failure) => ({ success: false, error: String(failure) }) as const),
    );
    if (answer.success) {
      succeed(t('exportSuccess'));
      return;
    }
    const reason = exportErrorKey('notion', answer.error);
    fail(t(reason));
    if (answer.error === 'not_authenticated') openLoginForm();
    // The `else` belongs to this condition alone, so a missing login opens the form and leaves the
    // reason in the dialog too.
    if (answer.error === 'not_connected') connection.setLost(reason);
    else setError(reason);
  };

  const { status } = connection;
  return {
    connection,
    workspaceName: (status?.connected && status.workspaceName) || '',
    query,
    setQuery,
    pages,
    hasFailed,
    parent,
    setParent,
    offered,
    selection,
    setSelection,
    useTabs,
    setUseTabs,
    isExporting,
    error,
    send: () => void send(),
    async disconnect() {
      if (!(await connection.disconnect())) return;
      // The next workspace has others.
      setParent(undefined);
      // Undefined means that no list has arrived, unlike an empty list, which is an answer.
      setPages(undefined);
    },
  };
}

function partsOf({ components }: ShareNoteData): ShareComponentKey[] {
  const { slideMemos, slideComments } = components;
  // Annotations stand for the memos or, where these are null or undefined, for the comments. The
  // null for audio makes the filter drop it, and the result keeps the order of
  // SHARE_COMPONENT_KEYS.
  const has = { ...components, audio: null, slideAnnotations: slideMemos ?? slideComments };
  return SHARE_COMPONENT_KEYS.filter((key) => has[key]);
}
