/*
 * Shows a made-up chat in which the app offers questions and the picked one stands as the user's
 * reply. Picking changes the reply; clicking the reply copies it to the clipboard.
 */
import { Check, Copy } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { AgentAppLogo } from '#renderer/settings/agent-apps/agent-app-logo.tsx';
import type { AgentChoice } from '#shared/agent-apps.ts';

/**
 * Translation keys, not texts. `as const` narrows the type of `picked` to these three, and the
 * first is picked at the start.
 */
const TRY_PROMPTS = ['agentAppsTryDecisions', 'agentAppsTryTasks', 'agentAppsTryDraft'] as const;

/** A chat with an AI app, to take a first question from. */
export function TryPrompts({ app }: { app: AgentChoice }) {
  const { t } = useTranslation('common');
  const [picked, setPicked] = useState<(typeof TRY_PROMPTS)[number]>(TRY_PROMPTS[0]);
  const [isCopied, setCopied] = useState(false);
  const copy = async () => {
    try {
      // Copies the translated text, the same that the reply shows. The check mark comes only after
      // the write has succeeded; if it is refused, the copy icon stays.
      await navigator.clipboard.writeText(t(picked));
      setCopied(true);
    } catch (error) {
      console.error('[AgentApps] The question could not be copied:', error);
    }
  };
  // The buttons are left out of the Tab order by `tabIndex={-1}`, but can still be clicked.
  return (
    <div className="mx-auto mt-4 grid max-w-[440px] gap-3 text-sm">
      <div className="flex items-start gap-2">
        <span className="grid size-7 shrink-0 place-items-center rounded-full border bg-card">
          <AgentAppLogo choice={app} className="size-3.5" />
        </span>
        <div className="grid justify-items-start gap-1.5 rounded-2xl rounded-tl-sm bg-muted px-3 py-2">
          {t('agentAppsIntroOffer')}
          {TRY_PROMPTS.map((key) => (
            <button
              key={key}
              type="button"
              tabIndex={-1}
              aria-pressed={key === picked}
              onClick={() => {
                setPicked(key);
                // `picked` still holds the value of this render, despite the call above. Clicking
                // the question already picked therefore keeps its check mark, while another one,
                // not copied yet, loses it.
                if (key !== picked) setCopied(false);
              }}
              className={cn(
                'rounded-full border bg-card px-2.5 py-1 text-left text-xs hover:bg-accent',
                key === picked && 'border-primary text-primary',
              )}
            >
              {t(key)}
            </button>
          ))}
        </div>
      </div>
      <button
        type="button"
        tabIndex={-1}
        title={t(isCopied ? 'agentAppsCopied' : 'agentAppsCopy')}
        onClick={() => void copy()}
        className="ml-10 flex items-center gap-2 justify-self-end rounded-2xl rounded-br-sm bg-primary px-3 py-2 text-left text-primary-foreground hover:bg-primary/85"
      >
        {t(picked)}
        {isCopied ? (
          <Check className="size-3.5 shrink-0" aria-hidden />
        ) : (
          <Copy className="size-3.5 shrink-0" aria-hidden />
        )}
      </button>
    </div>
  );
}
