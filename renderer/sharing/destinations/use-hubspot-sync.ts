/*
 * Holds the state behind filing a note as a meeting in HubSpot, from finding records to sending
 * and retrying. Once the dialog is open and connected, the participants of the calendar event are
 * read and searched for, and contacts that match them are selected at once. The selection is kept
 * apart from the search results, so a new search doesn't drop a choice. Sending and retrying share
 * one busy flag, and the history is read again when it falls. Their failures and those of a search
 * meet in tellFailure, which picks between toast, login and a lost connection.
 */
import { useQuery } from '@tanstack/react-query';
import { useCallback, useEffect, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import { noteRead } from '#renderer/notes/note-read.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import type {
  HubSpotRecord,
  HubSpotRecords,
  HubSpotSettings,
  HubSpotSync,
} from '#shared/sharing/integrations.ts';
import { exportErrorKey } from '#shared/texts/export-errors.ts';
import type { DestinationDialogProps } from './destination-dialog.tsx';
import { useConnection } from './use-connection.ts';
import { useOutcome } from './use-outcome.ts';
import { useUnderWay } from './use-under-way.ts';

export interface EditedActionItem {
  key: string;
  title: string;
  /** A day, or nothing. */
  dueAt: string;
}

/**
 * Serves as the first state, as the body of a failed search and as the reset after disconnecting,
 * so it must not be mutated.
 */
const NO_RECORDS: HubSpotRecords = { contacts: [], companies: [], deals: [] };
const DEFAULT_SETTINGS: HubSpotSettings = { includeSummary: true, includeTranscript: false };
const HISTORY_LENGTH = 50;

const GROUPS = { contact: 'contacts', company: 'companies', deal: 'deals' } as const;
/**
 * A type outside of GROUPS is treated as a deal, so each record lands in one of the three lists.
 */
const groupOf = ({ objectType }: HubSpotRecord) => GROUPS[objectType] ?? 'deals';
/**
 * Takes its records one after the other to fit into `some`. The group counts as well as the id: a
 * contact 7 and a company 7 are two records.
 */
const isSame = (one: HubSpotRecord) => (other: HubSpotRecord) =>
  one.id === other.id && groupOf(one) === groupOf(other);

/** Whoever took part in the meeting of the calendar that the note is about. */
async function readParticipants(note: LectureNote): Promise<readonly string[]> {
  const { calendar_event_id: eventId, calendar_event_start: start, calendar_event_end: end } = note;
  // The calendar is asked only with all three values. A failed read gives an empty list too, so
  // the caller simply doesn't search by itself.
  if (!eventId || !start || !end) return [];
  return api.calendar.listParticipants({ eventId, start, end }).catch((error) => {
    console.error('Failed to read who took part:', error);
    return [];
  });
}

/** The meeting as which one note is filed. It outlives the closed dialog. */
export function useHubSpotSync(dialog: DestinationDialogProps) {
  const { target, open } = dialog;
  const { succeed, fail } = useOutcome(dialog);
  const t = useTextLookup('hubspot');
  const { id: noteId, accountId } = target;
  const { hubspot } = useAccountDataApi(accountId);
  const { openLoginForm } = useUser();
  const connection = useConnection('hubspot', hubspot, open);
  const { data: note } = useQuery(noteRead(accountId, noteId));
  const [participants, setParticipants] = useState<readonly string[]>([]);
  const [query, setQuery] = useState('');
  const [records, setRecords] = useState(NO_RECORDS);
  // Tells "not looked yet" from "found nothing", and keeps the automatic search from running again
  // when the dialog is reopened.
  const [hasSearched, setSearched] = useState(false);
  const [isSearching, setSearching] = useState(false);
  const [selected, setSelected] = useState<readonly HubSpotRecord[]>([]);
  const [decisions, setDecisions] = useState('');
  const [actionItems, setActionItems] = useState<readonly EditedActionItem[]>([]);
  const [chosen, setChosen] = useState<Partial<HubSpotSettings>>({});
  const [isSyncing, whileSyncing] = useUnderWay('hubspot', target);
  const [history, setHistory] = useState<readonly HubSpotSync[]>([]);
  const { status } = connection;
  // Later spreads win: defaults, then what the account has stored, then what was changed here. A
  // stored includeTranscript of true with a change to false gives false, also after the status is
  // read again. Without a connection the middle part is `false`, which spreads to nothing.
  const settings = { ...DEFAULT_SETTINGS, ...(status?.connected && status.settings), ...chosen };
  const isShown = open && status?.connected === true;

  const tellFailure = (code: string | undefined) => {
    const reason = exportErrorKey('hubspot', code);
    if (code === 'not_authenticated') openLoginForm();
    // Only a lost connection goes further. The other codes end in a toast and leave the form as it
    // is, also when the login form opens.
    if (code !== 'not_connected') return showErrorToast(t(reason));
    connection.setLost(reason);
    fail(t(reason));
  };

  const loadHistory = useCallback(async () => {
    const answer = await hubspot.getHistory(HISTORY_LENGTH).catch(() => null);
    // The note is filtered out of what came back, so fewer than HISTORY_LENGTH entries may remain,
    // or none. A failed read keeps the former list.
    if (answer?.success) setHistory(answer.syncs.filter((sync) => sync.noteId === noteId));
  }, [hubspot, noteId]);

  const search = async (emails: readonly string[]) => {
    setSearching(true);
    const wanted = query.trim();
    // A blank query is left out instead of being sent empty. A rejected call is turned into the
    // shape of an unsuccessful answer, so one check below covers both.
    const answer = await hubspot
      .search({ emails: [...emails], ...(wanted && { query: wanted }) })
      .catch((failure) => ({ ...NO_RECORDS, success: false, error: String(failure) }));
    setSearching(false);
    setSearched(true);
    if (!answer.success) return tellFailure(answer.error);
    const { contacts, companies, deals } = answer;
    setRecords({ contacts, companies, deals });
    const ofMeeting = new Set(emails.map((email) => email.toLowerCase()));
    // The second label of a contact is compared with the emails, in lower case on both sides. Only
    // contacts are selected this way; companies and deals wait for the user.
    const present = contacts.filter(({ secondaryLabel = '' }) => ofMeeting.has(secondaryLabel.toLowerCase()));
    // Adds only what isn't selected yet: with A selected and A and B present, the result is A, B.
    setSelected((last) => [...last, ...present.filter((record) => !last.some(isSame(record)))]);
  };

  // After a failure, too: there it can be tried again, and there it stands if only the answer was lost.
  useEffect(() => {
    if (isShown && !isSyncing) void loadHistory();
  }, [isShown, isSyncing, loadHistory]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for the note, as soon as HubSpot is connected
  useEffect(() => {
    if (!isShown || !note || hasSearched) return;
    // The emails are handed to the search directly because the state set here can be read only in
    // the next render. Later searches by the user take them from that state.
    void readParticipants(note).then((emails) => {
      setParticipants(emails);
      if (emails.length > 0) void search(emails);
    });
  }, [isShown, note?.calendar_event_id]);

  const selectedIn = (group: keyof HubSpotRecords) => selected.filter((record) => groupOf(record) === group);
  const idsIn = (group: keyof HubSpotRecords) => selectedIn(group).map(({ id }) => id);

  const sync = async () => {
    const { includeSummary, includeTranscript } = settings;
    // Decisions are one to a line, trimmed and without blank ones: "Ship", an empty line and "
    // Hire " become two entries. Action items without a title are dropped, and one without a day
    // goes without `dueAt`.
    const meeting = {
      participantEmails: [...participants],
      recordSelection: {
        contactIds: idsIn('contacts'),
        companyIds: idsIn('companies'),
        dealIds: idsIn('deals'),
      },
      decisions: decisions
        .split('\n')
        .map((line) => line.trim())
        .filter(Boolean),
      actionItems: actionItems
        .filter(({ title }) => title.trim())
        .map(({ title, dueAt }) => ({ title: title.trim(), ...(dueAt && { dueAt }) })),
      includeSummary,
      includeTranscript,
    };
    const answer = await whileSyncing(() =>
      hubspot
        .syncNote(noteId, meeting)
        .catch((failure) => ({ success: false, error: String(failure) }) as const),
    );
    if (!answer.success) return tellFailure(answer.error);
    succeed(t('sync.success'));
    // The meeting is there: that the choice wasn't kept is no reason to file it again.
    hubspot
      .updateSettings({ includeSummary, includeTranscript })
      .catch((failure) => console.error('Failed to keep the settings of HubSpot:', failure));
  };

  return {
    connection,
    query,
    setQuery,
    /** What was selected stays in sight, whatever is looked for next: the note will be filed there. */
    recordsIn: (group: keyof HubSpotRecords): readonly HubSpotRecord[] => [
      ...selectedIn(group).filter((record) => !records[group].some(isSame(record))),
      ...records[group],
    ],
    hasFoundNothing:
      hasSearched && !isSearching && Object.values(records).every(({ length }) => length === 0),
    isSearching,
    search: () => void search(participants),
    isSelected: (record: HubSpotRecord) => selected.some(isSame(record)),
    toggleRecord: (record: HubSpotRecord, isChecked: boolean) =>
      setSelected((last) => {
        // The record is taken out in either case, so checking it twice still leaves one entry,
        // then at the end.
        const others = last.filter((one) => !isSame(record)(one));
        return isChecked ? [...others, record] : others;
      }),
    decisions,
    setDecisions,
    actionItems,
    setActionItems,
    settings,
    setSettings: (change: Partial<HubSpotSettings>) => setChosen((last) => ({ ...last, ...change })),
    isSyncing,
    sync: () => void sync(),
    history,
    // Sends only the id of the earlier sync, so what is in the form now doesn't go along.
    retry: (syncId: string) =>
      void whileSyncing(async () => {
        const answer = await hubspot
          .retry(syncId)
          .catch((failure) => ({ success: false, error: String(failure) }) as const);
        if (answer.success) showSuccessToast(t('sync.success'));
        else tellFailure(answer.error);
        // Until then it still looks as if it had failed.
        await loadHistory();
      }),
    async disconnect() {
      // If the service hasn't let go, results and selection stay. Otherwise they are cleared, and
      // resetting `hasSearched` lets the automatic search run after the next connect. Decisions
      // and action items are kept.
      if (!(await connection.disconnect())) return showErrorToast(t('error.generic'));
      setRecords(NO_RECORDS);
      setSelected([]);
      setSearched(false);
    },
  };
}
