/*
 * Lays out the form for posting a note to Slack: a channel picker, an editable summary and the
 * buttons to cancel or send. Apart from the id of a field it keeps no state; useSlackMessage holds
 * that and gets the same props, so that it can close the dialog and report success. Sending is
 * blocked while no channel is chosen, while a post is under way and while a summary is being
 * written, whose arrival would replace the text. A summary that is empty or didn't come doesn't
 * block it.
 */
import { RefreshCw } from 'lucide-react';
import { useId } from 'react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { DialogFooter } from '#renderer/kit/dialog.tsx';
import { Select, SelectContent, SelectItem, SelectTrigger } from '#renderer/kit/select.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { TextArea } from '#renderer/kit/text-field.tsx';
import { channelListNotice } from '#shared/texts/slack-texts.ts';
import { DestinationDialog, type DestinationDialogProps, Problem } from './destination-dialog.tsx';
import { useSlackMessage } from './use-slack-message.ts';

/** Sends a note to a channel, with a few words that the user has seen. */
export function SlackDialog(props: DestinationDialogProps) {
  const t = useTextLookup('slack');
  // What stays in `message` is the team name, the error and the actions. The channel id is empty
  // whenever the chosen channel isn't in the loaded list, which keeps the send button disabled.
  const { connection, channels, channelId, chooseChannel, summary, isSending, ...message } =
    useSlackMessage(props);
  // Unique in the page, so the label finds its own text area even when another dialog is mounted.
  const summaryField = useId();
  // A notice takes the place of the whole picker, so a channel can be chosen only when there is
  // nothing to say about the list.
  const notice = channelListNotice(channels, t);
  return (
    <DestinationDialog
      {...props}
      service="slack"
      title={t('dialogTitle')}
      place={t('connectedTo', { team: message.teamName })}
      connection={connection}
      onDisconnect={message.disconnect}
    >
      <div className="grid gap-2">
        <span className="font-medium text-sm">{t('channel.label')}</span>
        {notice ? (
          <p className="text-muted-foreground text-sm">{notice}</p>
        ) : (
          <Select value={channelId} onValueChange={chooseChannel}>
            <SelectTrigger
              className="w-full"
              aria-label={t('channel.label')}
              placeholder={t('channel.placeholder')}
            />
            <SelectContent>
              {channels.channels?.map(({ id, name, isPrivate }) => (
                <SelectItem key={id} value={id}>
                  {`# ${name}${isPrivate ? ` (${t('channel.privateBadge')})` : ''}`}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        )}
      </div>
      <div className="grid gap-2">
        <div className="flex items-center justify-between">
          <label htmlFor={summaryField} className="font-medium text-sm">
            {t('summary.label')}
          </label>
          <Button variant="ghost" size="sm" disabled={summary.isLoading} onClick={message.writeAgain}>
            <RefreshCw aria-hidden className={cn(summary.isLoading && 'animate-spin')} />
            {t('summary.regenerate')}
          </Button>
        </div>
        <TextArea
          id={summaryField}
          rows={5}
          value={summary.text}
          disabled={summary.isLoading}
          placeholder={t(summary.isLoading ? 'summary.generating' : 'summary.placeholder')}
          onChange={({ target }) => message.write(target.value)}
        />
        {summary.error && <p className="text-muted-foreground text-xs">{t(summary.error)}</p>}
      </div>
      <Problem text={message.error && t(message.error)} />
      <DialogFooter>
        <Button variant="outline" disabled={isSending} onClick={() => props.onOpenChange(false)}>
          {t('cancel')}
        </Button>
        <Button disabled={!channelId || isSending || summary.isLoading} onClick={message.send}>
          {isSending && <Spinner className="size-4" />}
          {t(isSending ? 'sending' : 'send')}
        </Button>
      </DialogFooter>
    </DestinationDialog>
  );
}
