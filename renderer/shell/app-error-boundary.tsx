import { Component, type ErrorInfo, type ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';

export function AppErrorFallback({ onRetry }: { onRetry: () => void }) {
  const { t } = useTranslation('common');
  return (
    <div role="alert" className="flex h-full flex-col items-center justify-center gap-2 p-8 text-center">
      <h1 className="font-semibold text-base">{t('unexpectedError')}</h1>
      <p className="max-w-sm text-muted-foreground text-sm">{t('unexpectedErrorDescription')}</p>
      <Button variant="secondary" className="mt-3" onClick={onRetry}>
        {t('retry')}
      </Button>
    </div>
  );
}

interface Props {
  children: ReactNode;
  /** Where the user is, if that decides what is drawn below: elsewhere it is tried again. */
  place?: unknown;
}

/** Stands in for all below it when something there can't be drawn; a retry mounts it anew. */
export class AppErrorBoundary extends Component<Props, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    console.error('[Renderer] Uncaught render error:', error, componentStack);
  }

  override componentDidUpdate({ place }: Props) {
    if (this.state.hasFailed && place !== this.props.place) this.setState({ hasFailed: false });
  }

  override render() {
    if (this.state.hasFailed) return <AppErrorFallback onRetry={() => this.setState({ hasFailed: false })} />;
    return this.props.children;
  }
}
