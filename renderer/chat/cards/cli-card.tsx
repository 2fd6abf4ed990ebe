/*
 * Shows a CLI command with its status and, while an answer is wanted, the buttons to run or deny
 * it. For a program that is not built in, it first loads the list of allowed programs. If the
 * program is missing there, title, button and text ask for leave to use it.
 */
import { useQuery } from '@tanstack/react-query';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { findCliTool } from '#shared/chat/tools/built-in-programs.ts';
import { formatCliCommand, type RunCliInput } from '#shared/chat/tools/program-call.ts';
import { ActionCard } from './action-card.tsx';
import type { CallCardProps } from './api-call-card.tsx';

/** A command that is to run on this computer. A program's first one asks whether chats may use it at all. */
export function CliCard({ icon, service, status, input, onResponse }: CallCardProps<RunCliInput>) {
  const { t } = useTranslation('chat');
  const { program } = input;
  const isAsked = onResponse !== undefined && findCliTool(program) === undefined;
  const { data: allowed, isPending } = useQuery({
    queryKey: ['allowed programs'],
    // A failed load counts as an empty list, so the card asks for permission instead of waiting
    // without end.
    queryFn: () =>
      api.cliTools.listAllowed().catch((error) => {
        console.error('Failed to load the CLIs allowed in chat:', error);
        return [];
      }),
    enabled: isAsked,
    // Another card may have allowed one just now.
    staleTime: 0,
  });
  // Stays false while the list loads. The run button is disabled for that time, so that nobody
  // agrees before the wording is settled.
  const isFirstUse = isAsked && allowed !== undefined && !allowed.some((one) => one.program === program);
  return (
    <ActionCard
      icon={icon}
      service={service}
      status={status}
      title={isFirstUse ? t('cliAllowTitle', { program }) : input.summary}
      detail={
        <code className="whitespace-pre-wrap break-all font-mono text-xs">{formatCliCommand(input)}</code>
      }
      actions={
        onResponse && (
          <>
            <Button size="sm" disabled={isAsked && isPending} onClick={() => onResponse(true)}>
              {isFirstUse ? t('cliAllowAndRun') : t('approvalRunIn', { service })}
            </Button>
            <Button size="sm" variant="ghost" onClick={() => onResponse(false)}>
              {t('toolDeny')}
            </Button>
          </>
        )
      }
    >
      {isFirstUse && <p className="text-muted-foreground">{t('cliAllowDescription', { program })}</p>}
    </ActionCard>
  );
}
