import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import { requestAppDownload, webBootstrap } from '#renderer/foundation/web-build.ts';
import { Button } from '#renderer/kit/button.tsx';
import { HeaderBackgroundTranscriptionChip } from '#renderer/recording/jobs/job-indicators.tsx';
import { HeaderLeftControls } from './header-left-controls.tsx';

interface HeaderProps {
  isCollapsed: boolean;
  onToggle: () => void;
  onHome: () => void;
}

/** Lies over the content where the window's own buttons do too (macOS). */
export function FloatingHeader({ isCollapsed, onToggle, onHome }: HeaderProps) {
  return (
    <header className="pointer-events-none absolute inset-x-0 top-0 z-30 flex h-10 items-center">
      <div className="drag-region absolute inset-0" />
      <HeaderLeftControls isCollapsed={isCollapsed} onToggle={onToggle} onHome={onHome} />
      {isCollapsed && <HeaderBackgroundTranscriptionChip />}
    </header>
  );
}

/** A row of its own above the content. */
export function WindowsTitleBar({ isCollapsed, onToggle, onHome }: HeaderProps) {
  const { t } = useTranslation('modal');
  return (
    <header className="drag-region flex h-10 shrink-0 items-center border-b bg-sidebar">
      <HeaderLeftControls isCollapsed={isCollapsed} onToggle={onToggle} onHome={onHome} />
      {isCollapsed && <HeaderBackgroundTranscriptionChip />}
      <div className="flex-1" />
      {webBootstrap() ? (
        <Button variant="ghost" size="sm" className="no-drag mr-2" onClick={requestAppDownload}>
          {t('webAppDownload')}
        </Button>
      ) : (
        // Windows draws its buttons over the page there; elsewhere they are in a frame of their own.
        bootstrap.platform === 'win32' && <div className="w-[138px]" />
      )}
    </header>
  );
}
