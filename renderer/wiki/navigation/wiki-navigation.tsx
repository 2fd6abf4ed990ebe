/*
 * Fills the sidebar with the page tree, or an invitation to build when the tree is empty, and
 * below it the actions for the wiki as a whole. The place in the navigation gives the shown page,
 * which also decides which folders are opened; clicks lead back through navigate. The buttons for
 * building and linting read the same progress on their own, so that a running build changes the
 * one and blocks the other.
 */
import {
  BookOpen,
  CircleHelp,
  ClipboardCheck,
  LoaderCircle,
  type LucideIcon,
  Play,
  TriangleAlert,
} from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { beginWikiChat } from '#renderer/chat/state/chat-list.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { SidebarContent, SidebarGroup } from '#renderer/kit/sidebar.tsx';
import { WikiPurgeButton } from '../build/purge-button.tsx';
import { WikiPulseDot } from '../updating-dot.tsx';
import { useWikiPlace } from '../wiki-place.ts';
import { isWikiUpdating, useWikiProgress } from '../wiki-reads.ts';
import { useExpandedFolders } from './expanded-folders.ts';
import { WikiTree } from './wiki-tree.tsx';

/** In the sidebar, in place of the notes: the wiki's pages, and what can be done with all of them. */
export function WikiNavigationSidebar() {
  const { t } = useTranslation('wiki');
  const { navigate } = useNavigation();
  const accountId = useAccountId();
  const { tree, page } = useWikiPlace();
  // The page is handed over so that the folders above it open when it changes, for instance after
  // following a link into a closed folder.
  const { expanded, toggle } = useExpandedFolders(page);
  const [unavailableModelId] = useSettingsStorage('wiki', 'unavailableModelId', null);
  const openBuildPanel = () => navigate({ section: 'wiki', panel: 'build' });
  // False while the tree is still undefined, so loading shows a bare tree instead of briefly
  // inviting the user to create a wiki that may already exist.
  const isEmpty = tree?.length === 0;

  return (
    <>
      <SidebarContent>
        {isEmpty ? (
          <div className="m-auto grid justify-items-center gap-3 p-4 text-center text-muted-foreground text-sm">
            {t('noFiles')}
            <Button variant="outline" size="sm" onClick={openBuildPanel}>
              <BookOpen aria-hidden />
              {t('createWiki')}
            </Button>
          </div>
        ) : (
          <SidebarGroup>
            <nav aria-label={t('articles')}>
              <WikiTree
                nodes={tree ?? []}
                page={page}
                expanded={expanded}
                onToggle={toggle}
                onOpen={(path) => navigate({ section: 'wiki', page: path })}
              />
            </nav>
          </SidebarGroup>
        )}
      </SidebarContent>
      <div className="grid grid-cols-1 gap-1 border-t p-2">
        <Button
          variant="outline"
          size="sm"
          onClick={() => {
            beginWikiChat(accountId);
            navigate({ section: 'chat' });
          }}
        >
          <CircleHelp aria-hidden />
          {t('askWiki')}
        </Button>
        {unavailableModelId && !isEmpty && (
          <FooterButton icon={TriangleAlert} className="text-destructive" onClick={openBuildPanel}>
            {t('chooseModelAgain')}
          </FooterButton>
        )}
        <ProcessingButton hasPages={!isEmpty} onClick={openBuildPanel} />
        <LintButton hasPages={!isEmpty} />
        <WikiPurgeButton size="sm" className="justify-start" />
      </div>
    </>
  );
}

/**
 * The remaining props, onClick and disabled, go straight to the button. Its height is free and its
 * text may wrap, as some labels are long sentences in a narrow sidebar.
 */
function FooterButton({
  icon: Icon,
  iconClass,
  className,
  children,
  ...props
}: {
  /**
   * Optional because the button of a running build brings a pulsing dot among its children
   * instead.
   */
  icon?: LucideIcon;
  iconClass?: string;
  className?: string;
  disabled?: boolean;
  onClick: () => void;
  children: ReactNode;
}) {
  return (
    <Button
      variant="ghost"
      size="sm"
      className={cn('h-auto min-h-8 justify-start whitespace-normal py-1', className)}
      {...props}
    >
      {Icon && <Icon aria-hidden className={iconClass} />}
      {children}
    </Button>
  );
}

/** The way to a build that runs or can go on, else to the next one. */
function ProcessingButton({ hasPages, onClick }: { hasPages: boolean; onClick: () => void }) {
  const { t } = useTranslation('wiki');
  const progress = useWikiProgress();
  if (!progress) return null;
  const { state, total, processed, failed } = progress;
  // An update whose total is still 0 has no count to show and falls through to the cases below.
  if (isWikiUpdating(progress) && total > 0) {
    return (
      <FooterButton onClick={onClick}>
        <WikiPulseDot className="mx-1" />
        {t('updatingWiki')}
        <span className="ml-auto text-muted-foreground text-xs tabular-nums">
          {processed}/{total}
        </span>
      </FooterButton>
    );
  }
  // With notes counted, the running case has returned above, so this is left for a build that is
  // neither idle nor completed, such as a paused or failed one.
  const canGoOn = total > 0 && state !== 'idle' && state !== 'completed';
  // An empty wiki leads there itself.
  if (!canGoOn && !hasPages) return null;
  // Failures are named only once there is nothing to go on with. A completed build with 3 failed
  // notes shows the triangle and their count; a paused one with 3 shows the way to continue.
  const hasFailures = !canGoOn && failed > 0;
  return (
    <FooterButton icon={hasFailures ? TriangleAlert : Play} onClick={onClick}>
      <span className="text-start">
        {hasFailures ? t('failedNotes', { count: failed }) : t(canGoOn ? 'processing' : 'start')}
      </span>
    </FooterButton>
  );
}

/**
 * Its keys are also the type of the button's state, so a new state begins with its text here. The
 * const assertion keeps the values literal text keys instead of plain strings.
 */
const LINT_TEXTS = {
  idle: 'lint',
  running: 'lintWorking',
  complete: 'lintComplete',
  failed: 'lintFailed',
} as const;

/** Has the agent put the pages in order. */
function LintButton({ hasPages }: { hasPages: boolean }) {
  const { t } = useTranslation('wiki');
  const { wiki } = useAccountDataApi();
  // Both would write the same pages, so the core refuses it.
  const isBuilding = isWikiUpdating(useWikiProgress());
  // The outcome stays on the button until the next run or until it unmounts, and neither
  // 'complete' nor 'failed' disables it, so the lint can be run again.
  const [state, setState] = useState<keyof typeof LINT_TEXTS>('idle');
  const isRunning = state === 'running';
  const lint = async () => {
    // Disables the button before the call, which keeps a second click from starting another run.
    setState('running');
    try {
      const { cancelled } = await wiki.lint();
      // A cancelled run resolves instead of rejecting; it goes back to the first label, as nothing
      // was completed.
      setState(cancelled ? 'idle' : 'complete');
    } catch (error) {
      console.error('[Wiki] Lint failed:', error);
      setState('failed');
    }
  };
  return (
    <FooterButton
      icon={isRunning ? LoaderCircle : ClipboardCheck}
      iconClass={isRunning ? 'animate-spin' : undefined}
      disabled={isRunning || isBuilding || !hasPages}
      onClick={() => void lint()}
    >
      <span aria-live="polite">{t(LINT_TEXTS[state])}</span>
    </FooterButton>
  );
}
