/*
 * Draws the row of buttons at the left of the header: the sidebar toggle, home, back and forward,
 * and a badge with the developer profile where there is one. The toggle and home come from the
 * caller and are left out without a handler, while back and forward take their state and actions
 * from the navigation context. On macOS the row is shifted to make room for the window's own
 * buttons.
 */
import { ArrowLeft, ArrowRight, House } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import { TooltipWithShortcut } from '#renderer/foundation/keyboard/tooltip-with-shortcut.tsx';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { Badge } from '#renderer/kit/badge.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { SidebarToggleIcon } from './sidebar-toggle-icon.tsx';

/** The profile that a developer runs under, if any. */
function useDevProfileName(): string | null {
  const [name, setName] = useState<string | null>(null);
  // Asks once, on mount. A refusal is swallowed and leaves the name null, so no badge appears; an
  // answer that comes after unmounting is ignored.
  useEffect(() => {
    let isGone = false;
    api.app.getDevProfileName().then(
      (answer) => !isGone && setName(answer),
      () => {},
    );
    return () => {
      isGone = true;
    };
  }, []);
  return name;
}

/**
 * Turns pointer events on again for the buttons, since the row around them switches them off.
 */
const BUTTON = 'pointer-events-auto size-7 text-muted-foreground hover:text-foreground disabled:opacity-30';

/**
 * The label serves both as the tooltip and as the accessible name, which a button with nothing but
 * an icon would otherwise lack.
 */
function HeaderButton({
  label,
  onClick,
  disabled,
  children,
}: {
  label: string;
  onClick: () => void;
  disabled?: boolean;
  children: ReactNode;
}) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button
          variant="ghost"
          size="icon"
          aria-label={label}
          disabled={disabled}
          onClick={onClick}
          className={BUTTON}
        >
          {children}
        </Button>
      </TooltipTrigger>
      <TooltipContent side="bottom">{label}</TooltipContent>
    </Tooltip>
  );
}

export function HeaderLeftControls({
  onToggle,
  isCollapsed = false,
  onHome,
}: {
  /**
   * Answers both the press and the registered shortcut; without it neither exists.
   */
  onToggle?: () => void;
  isCollapsed?: boolean;
  onHome?: () => void;
}) {
  const { t } = useTranslation('layout');
  const { canGoBack, canGoForward, goBack, goForward } = useNavigation();
  const profile = useDevProfileName();
  // On macOS the window's own buttons stand inside the content, at its top left.
  const hasWindowButtons = bootstrap.platform === 'darwin';
  const toggleLabel = t(isCollapsed ? 'expandSidebar' : 'collapseSidebar');

  // The row ignores the pointer, so presses between the buttons reach what lies beneath. On macOS
  // it sits 6px lower, and the toggle's left margin grows from ml-2 to 86px. That margin belongs
  // to the toggle, so without a toggle the other buttons would start at the left edge.
  return (
    <div
      className={cn(
        'no-drag pointer-events-none relative flex shrink-0 items-center gap-0.5',
        hasWindowButtons && 'translate-y-[6px]',
      )}
    >
      {onToggle && (
        <TooltipWithShortcut
          text={toggleLabel}
          keys={['cmd', '\\']}
          registerShortcut
          onShortcut={onToggle}
          ignoreInputFields={false}
        >
          <Button
            variant="ghost"
            size="icon"
            aria-label={toggleLabel}
            onClick={onToggle}
            className={cn(BUTTON, hasWindowButtons ? 'ml-[86px]' : 'ml-2')}
          >
            <SidebarToggleIcon collapsed={isCollapsed} />
          </Button>
        </TooltipWithShortcut>
      )}
      {onHome && (
        <HeaderButton label={t('home')} onClick={onHome}>
          <House aria-hidden />
        </HeaderButton>
      )}
      <HeaderButton label={t('goBack')} onClick={goBack} disabled={!canGoBack}>
        <ArrowLeft aria-hidden />
      </HeaderButton>
      <HeaderButton label={t('goForward')} onClick={goForward} disabled={!canGoForward}>
        <ArrowRight aria-hidden />
      </HeaderButton>
      {profile && (
        <Badge variant="outline" className="ml-1 max-w-28 text-[10px]">
          <span className="truncate">{profile}</span>
        </Badge>
      )}
    </div>
  );
}
