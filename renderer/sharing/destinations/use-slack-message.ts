/*
 * Holds one note's Slack message: the connection, the channels, the chosen channel and the
 * summary. Opening the dialog on a connected account loads the channels anew and asks for a
 * summary, unless the user has edited the text. The user's choice of channel also goes into a map
 * outside the component, where later messages of the same account find it; the rest lives only as
 * long as the component is mounted.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import type { SlackChannel } from '#shared/slack/channel.ts';
import { postErrorKey, summaryErrorKey } from '#shared/texts/slack-texts.ts';
import type { DestinationDialogProps } from './destination-dialog.tsx';
import { useConnection } from './use-connection.ts';
import { useOutcome } from './use-outcome.ts';
import { useUnderWay } from './use-under-way.ts';

/** The latest choice of each account: most notes go to the same channel. */
const chosenChannels = new Map<string, string>();

interface Channels {
  /** Missing until the list has arrived. */
  channels: readonly SlackChannel[] | undefined;
  hasFailed: boolean;
}

interface Summary {
  text: string;
  /** By the user: from then on nothing but "Write again" replaces it. */
  isChanged: boolean;
  isLoading: boolean;
  /** A key of the `slack` texts. */
  error: string | undefined;
}

const NO_CHANNELS: Channels = { channels: undefined, hasFailed: false };
const NO_SUMMARY: Summary = { text: '', isChanged: false, isLoading: false, error: undefined };

/** The message with which one note goes to Slack. It outlives the closed dialog. */
export function useSlackMessage(dialog: DestinationDialogProps) {
  const { target, open } = dialog;
  const { succeed, fail } = useOutcome(dialog);
  const t = useTextLookup('slack');
  const { id: noteId, accountId } = target;
  const { slack } = useAccountDataApi(accountId);
  const { openLoginForm } = useUser();
  const connection = useConnection('slack', slack, open);
  const [channels, setChannels] = useState(NO_CHANNELS);
  const account = String(accountId);
  // Read only at mounting. An id that is no longer listed gets replaced once the channels have
  // arrived.
  const [channelId, setChannelId] = useState(chosenChannels.get(account) ?? '');
  const [summary, setSummary] = useState(NO_SUMMARY);
  const [isSending, whileSending] = useUnderWay('slack', target);
  const [error, setError] = useState<string>();
  const isChanged = useRef(false);
  // The effect that loads on opening reads this from the ref. As a dependency it would run that
  // effect again at the first edit and load the channels once more.
  isChanged.current = summary.isChanged;

  const loadChannels = useCallback(async () => {
    setChannels(NO_CHANNELS);
    const answer = await slack.listChannels().catch(() => ({ success: false, channels: [] }));
    setChannels({ channels: answer.channels, hasFailed: !answer.success });
    if (!answer.success) return;
    const ids = answer.channels.map(({ id }) => id);
    // Keeps the choice if it is listed, else takes the first channel: with C1 and C2 listed, C2
    // stays and C9 becomes C1. An empty list gives an empty id. A failed load returns before this
    // and leaves the choice alone.
    setChannelId((chosen) => (ids.includes(chosen) ? chosen : (ids[0] ?? '')));
  }, [slack]);

  const latestSummary = useRef(0);
  const writeAgain = useCallback(async () => {
    latestSummary.current += 1;
    const own = latestSummary.current;
    setSummary((last) => ({ ...last, isLoading: true, error: undefined }));
    const answer = await slack
      .generateSummary(noteId)
      .catch((failure) => ({ success: false, error: String(failure) }) as const);
    // One that was asked for before the dialog was closed must not replace what was typed since.
    if (own !== latestSummary.current) return;
    // Success also resets `isChanged`, so the next opening may write a new summary. A failure
    // keeps the text and the mark that the user changed it.
    setSummary((last) =>
      answer.success
        ? { ...NO_SUMMARY, text: answer.summary }
        : { ...last, isLoading: false, error: summaryErrorKey(answer.error) },
    );
  }, [slack, noteId]);

  const isConnected = connection.status?.connected === true;
  useEffect(() => {
    if (!open || !isConnected) return;
    setError(undefined);
    void loadChannels();
    if (!isChanged.current) void writeAgain();
  }, [open, isConnected, loadChannels, writeAgain]);

  const send = async () => {
    setError(undefined);
    const answer = await whileSending(() =>
      slack
        .post(noteId, { channelId, summary: summary.text })
        .catch((failure) => ({ success: false, error: String(failure) }) as const),
    );
    if (answer.success) {
      succeed(t('sendSuccess'));
      return;
    }
    const reason = postErrorKey(answer.error);
    fail(t(reason));
    if (answer.error === 'not_authenticated') openLoginForm();
    // Any other reason stays in the dialog, also a missing login, for which the form has just
    // opened. A lost connection is shown through the connection instead.
    if (answer.error === 'not_connected') connection.setLost(reason);
    else setError(reason);
  };

  const { status } = connection;
  // Nothing goes to a channel that the user doesn't see, as while the list loads or when it didn't come.
  const isListed = channels.channels?.some(({ id }) => id === channelId) === true;
  return {
    connection,
    teamName: status?.connected ? status.teamName : '',
    channels,
    channelId: isListed ? channelId : '',
    chooseChannel(id: string) {
      // Only a choice made by the user is remembered, not the first channel that loadChannels
      // falls back to.
      chosenChannels.set(account, id);
      setChannelId(id);
    },
    summary,
    // Emptying the field counts as a change too, so reopening the dialog doesn't fill it again.
    write: (text: string) => setSummary({ ...NO_SUMMARY, text, isChanged: true }),
    writeAgain: () => void writeAgain(),
    isSending,
    error,
    send: () => void send(),
    async disconnect() {
      if (!(await connection.disconnect())) return;
      // The remembered channel belongs to the connection that has ended, so it goes as well. The
      // summary stays, since it is about the note.
      chosenChannels.delete(account);
      setChannelId('');
      setChannels(NO_CHANNELS);
      setError(undefined);
    },
  };
}
