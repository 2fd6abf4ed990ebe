import type { TextLookup } from './text-lookup.ts';

const POST_ERROR_KEYS: Readonly<Record<string, string>> = {
  not_in_channel: 'error.notInChannel',
  not_connected: 'error.notConnected',
  channel_not_found: 'error.channelNotFound',
  share_failed: 'error.shareFailed',
};

/** Why a note was not sent to Slack, as a key of the `slack` texts. */
export function postErrorKey(code: string): string {
  return POST_ERROR_KEYS[code] ?? 'error.generic';
}

const SUMMARY_ERROR_KEYS: Readonly<Record<string, string>> = {
  note_not_found: 'summary.noteNotFound',
  no_content: 'summary.noContent',
  extra_ai_off: 'summary.extraAiOff',
  quota_exceeded: 'summary.quotaExceeded',
};

/** Why there is no summary to send along. */
export function summaryErrorKey(code: string): string {
  return SUMMARY_ERROR_KEYS[code] ?? 'summary.generationFailed';
}

export function connectErrorKey(reason: string | undefined): string {
  return reason === 'denied' ? 'connect.denied' : 'connect.failed';
}

/** What stands in place of the channel choice; `channels` is missing until the list has arrived. */
export function channelListNotice(
  { channels, hasFailed }: { channels: readonly unknown[] | undefined; hasFailed: boolean },
  t: TextLookup,
): string | undefined {
  if (hasFailed) return t('channel.loadFailed');
  if (!channels) return t('channel.loading');
  return channels.length === 0 ? t('channel.empty') : undefined;
}
