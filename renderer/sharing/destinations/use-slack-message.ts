import { useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { showSuccessToast } from '#renderer/kit/toast.tsx';
import type { SlackChannel } from '#shared/slack/channel.ts';
import { postErrorKey, summaryErrorKey } from '#shared/texts/slack-texts.ts';
import type { DestinationDialogProps } from './destination-dialog.tsx';
import { useConnection } from './use-connection.ts';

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
export function useSlackMessage({ target, open, onOpenChange, onDone }: DestinationDialogProps) {
  const { t } = useTranslation('slack');
  const { id: noteId, accountId } = target;
  const { slack } = useAccountDataApi(accountId);
  const { openLoginForm } = useUser();
  const connection = useConnection('slack', slack, open);
  const [channels, setChannels] = useState(NO_CHANNELS);
  const account = String(accountId);
  const [channelId, setChannelId] = useState(chosenChannels.get(account) ?? '');
  const [summary, setSummary] = useState(NO_SUMMARY);
  const [isSending, setSending] = useState(false);
  const [error, setError] = useState<string>();
  const isChanged = useRef(false);
  isChanged.current = summary.isChanged;

  const loadChannels = useCallback(async () => {
    setChannels(NO_CHANNELS);
    const answer = await slack.listChannels().catch(() => ({ success: false, channels: [] }));
    setChannels({ channels: answer.channels, hasFailed: !answer.success });
    if (!answer.success) return;
    const ids = answer.channels.map(({ id }) => id);
    setChannelId((chosen) => (ids.includes(chosen) ? chosen : (ids[0] ?? '')));
  }, [slack]);

  const writeAgain = useCallback(async () => {
    setSummary((last) => ({ ...last, isLoading: true, error: undefined }));
    const answer = await slack
      .generateSummary(noteId)
      .catch((failure) => ({ success: false, error: String(failure) }) as const);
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
    setSending(true);
    setError(undefined);
    const answer = await slack
      .post(noteId, { channelId, summary: summary.text })
      .catch((failure) => ({ success: false, error: String(failure) }) as const);
    setSending(false);
    if (answer.success) {
      showSuccessToast(t('sendSuccess'));
      onOpenChange(false);
      onDone();
      return;
    }
    if (answer.error === 'not_authenticated') openLoginForm();
    if (answer.error === 'not_connected') connection.setLost(postErrorKey(answer.error));
    else setError(postErrorKey(answer.error));
  };

  const { status } = connection;
  return {
    connection,
    teamName: status?.connected ? status.teamName : '',
    channels,
    channelId,
    chooseChannel(id: string) {
      chosenChannels.set(account, id);
      setChannelId(id);
    },
    summary,
    write: (text: string) => setSummary({ ...NO_SUMMARY, text, isChanged: true }),
    writeAgain: () => void writeAgain(),
    isSending,
    error,
    send: () => void send(),
    async disconnect() {
      if (!(await connection.disconnect())) return;
      chosenChannels.delete(account);
      setChannelId('');
      setChannels(NO_CHANNELS);
      setError(undefined);
    },
  };
}
