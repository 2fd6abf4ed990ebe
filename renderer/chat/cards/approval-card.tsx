/*
 * Shows one tool call with its approval status, and asks for a yes or no while the call is in the
 * state 'approval-requested'. The tool name and the shape of the input choose the card: API calls
 * and CLI commands that fit their schema get a card of their own, and the rest get a general one
 * with preview rows and the full input. The cards are given the same icon, service, status and
 * answer callback, so that they follow the state of the part alike.
 */
import { useTranslation } from 'react-i18next';
import { is } from 'valibot';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { type ChatMessagePart, type ChatToolPart, getToolPartName } from '#shared/chat/message.ts';
import { CALL_API_TOOL_NAME, callApiInputSchema } from '#shared/chat/tools/api-call.ts';
import { RUN_CLI_TOOL_NAME, runCliInputSchema } from '#shared/chat/tools/program-call.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { toolApprovalStatus } from '#shared/texts/chat-texts.ts';
import { callIcon } from '../messages/call-icon.tsx';
import { describeToolCall, SLACK_SHARE_TOOL_NAME } from '../messages/tool-call.ts';
import { ActionCard, ActionCardContent, ActionCardPreview, type CardStatus } from './action-card.tsx';
import { ApiCallCard } from './api-call-card.tsx';
import { approvalPreview } from './approval-preview.ts';
import { CliCard } from './cli-card.tsx';
import { useSlackChannelNames } from './slack-channels.ts';

interface ApprovalCardProps {
  part: ChatToolPart;
  /** All of the answer. */
  parts: readonly ChatMessagePart[];
  onResponse: (approved: boolean) => void;
}

/** A call that runs only with the user's yes. It goes on telling what became of it. */
export function ApprovalCard({ part, parts, onResponse }: ApprovalCardProps) {
  const { t } = useTranslation('chat');
  const lookup = useTextLookup('chat');
  const name = getToolPartName(part);
  const isSlack = name === SLACK_SHARE_TOOL_NAME;
  // Hooks must run on every render, so this one is called for other tools too. The flag keeps it
  // from asking for channels that no row would use.
  const channelNames = useSlackChannelNames(isSlack);
  const { source, service, label } = describeToolCall(part, lookup);
  const { key, tone } = toolApprovalStatus(part.state, part.approval?.approved);
  const status: CardStatus = { label: lookup(key), tone };
  // Left undefined in every other state. The general card and the CLI card take that as the sign
  // to draw no buttons.
  const answer = part.state === 'approval-requested' ? onResponse : undefined;
  const common = { icon: callIcon(service), service: source, status, onResponse: answer };
  const { input } = part;
  // Input that does not fit the schema falls through to the general card, which makes no demands
  // on its shape.
  if (name === CALL_API_TOOL_NAME && is(callApiInputSchema, input))
    return <ApiCallCard {...common} input={input} />;
  if (name === RUN_CLI_TOOL_NAME && is(runCliInputSchema, input))
    return <CliCard {...common} input={input} />;
  return (
    <ActionCard
      icon={common.icon}
      service={source}
      status={status}
      title={label}
      actions={
        answer && (
          <>
            <Button size="sm" onClick={() => answer(true)}>
              {isSlack ? t('approvalSendSlack') : t('approvalRunIn', { service: source })}
            </Button>
            <Button size="sm" variant="ghost" onClick={() => answer(false)}>
              {t('toolDeny')}
            </Button>
          </>
        )
      }
    >
      <ActionCardPreview rows={approvalPreview(part, parts, channelNames, lookup)} />
      {isPlainObject(input) && Object.keys(input).length > 0 && <ActionCardContent content={input} />}
    </ActionCard>
  );
}
