/*
 * Draws the help page for writing a plugin, made of two parts that don't depend on each other. The
 * prompt for AI tools is a constant of the app and goes straight to the clipboard, while the link
 * addresses come through the bridge by way of a query. The prompt can therefore be copied before
 * the addresses have arrived, or if they never do. Leaving the page is up to the parent, which
 * passes onBack.
 */
import { useQuery } from '@tanstack/react-query';
import { ArrowLeft, BookOpen, Check, Copy, ExternalLink, FileCode, Package, Puzzle } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useCopied } from '#renderer/kit/use-copied.ts';
import { AGENT_PROMPT } from './agent-prompt.ts';

/**
 * The key looks up the address in the answer of guideLinks, and the text is the stem of two
 * translation keys: createOwnLinkSdk leads to plugins.createOwnLinkSdkTitle and
 * plugins.createOwnLinkSdkBlurb. The order here is the order on screen.
 */
const LINKS = [
  { key: 'template', text: 'createOwnLinkTemplate', Icon: Puzzle },
  { key: 'example', text: 'createOwnLinkQuiz', Icon: FileCode },
  { key: 'sdk', text: 'createOwnLinkSdk', Icon: Package },
  { key: 'guide', text: 'createOwnLinkLlms', Icon: BookOpen },
] as const;

/** How to make a plugin of one's own. */
export function CreatePluginGuide({ onBack }: { onBack: () => void }) {
  const { t } = useTranslation('layout');
  const [isCopied, tellCopied] = useCopied();
  // Until the query has answered, and also when it fails, data is undefined; the empty object
  // keeps the lookups by key below from throwing.
  const { data = {} } = useQuery({
    queryKey: ['plugin-guide-links'],
    queryFn: () => api.plugins.guideLinks(),
  });
  // A link without an address gets no card. If only template and sdk have one, two cards are drawn
  // in that order; if none has, the section goes along with its heading.
  const links = LINKS.filter(({ key }) => data[key]);
  const copy = async () => {
    try {
      // Awaited so that a refusal by the clipboard lands in the catch, and the check mark appears
      // only after the text has really been written.
      await navigator.clipboard.writeText(AGENT_PROMPT);
      tellCopied();
    } catch (error) {
      console.error('Failed to copy the prompt:', error);
      showErrorToast(t('plugins.createOwnCopyFailed'));
    }
  };
  return (
    <div className="grid gap-6">
      <Button variant="ghost" size="sm" className="justify-self-start" onClick={onBack}>
        <ArrowLeft aria-hidden />
        {t('plugins.back')}
      </Button>
      <header className="flex items-center gap-3">
        <Puzzle className="size-8 text-muted-foreground" strokeWidth={1.5} aria-hidden />
        <div>
          <h2 className="font-semibold">{t('plugins.createOwnTitle')}</h2>
          {data.template && <p className="text-muted-foreground text-sm">{t('plugins.createOwnSubtitle')}</p>}
        </div>
      </header>
      <section className="grid gap-2">
        <h3 className="font-semibold text-sm">{t('plugins.createOwnAgentSectionTitle')}</h3>
        <p className="text-muted-foreground text-sm">{t('plugins.createOwnAgentSectionBlurb')}</p>
        <Button className="justify-self-start" onClick={() => void copy()}>
          {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
          {t(isCopied ? 'plugins.createOwnPromptCopied' : 'plugins.createOwnCopyPrompt')}
        </Button>
      </section>
      {links.length > 0 && (
        <section className="grid gap-2">
          <h3 className="font-semibold text-sm">{t('plugins.createOwnLinksSectionTitle')}</h3>
          {links.map(({ key, text, Icon }) => (
            <a
              key={key}
              href={data[key]}
              target="_blank"
              rel="noreferrer"
              className="flex items-center gap-3 rounded-xl border bg-card p-3 outline-none transition-colors hover:bg-accent/60 focus-visible:ring-2 focus-visible:ring-ring"
            >
              <Icon className="size-5 shrink-0 text-muted-foreground" aria-hidden />
              <span className="min-w-0 flex-1">
                <span className="block font-medium text-sm">{t(`plugins.${text}Title`)}</span>
                <span className="block text-muted-foreground text-xs">{t(`plugins.${text}Blurb`)}</span>
              </span>
              <ExternalLink className="size-4 text-muted-foreground" aria-hidden />
            </a>
          ))}
        </section>
      )}
    </div>
  );
}
