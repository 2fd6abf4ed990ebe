import { Component, type ReactNode } from 'react';
import { useTranslation } from 'react-i18next';

interface Props {
  children: ReactNode;
  /** The letters of the text alone, asked for when it can't be drawn as it was written. */
  letters: () => string;
  /** Another one is tried anew. */
  version?: unknown;
  /** Says why nothing can be written there. */
  isEditor?: boolean;
  className?: string;
}

/** Around one text, whoever wrote it: one that can't be drawn shows its letters, and costs nothing beside it. */
export class TextBoundary extends Component<Props, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown) {
    console.error('[TextBoundary] A text shows only its letters:', error);
  }

  override componentDidUpdate({ version }: Props) {
    if (this.state.hasFailed && version !== this.props.version) this.setState({ hasFailed: false });
  }

  override render() {
    const { children, letters, isEditor, className } = this.props;
    if (!this.state.hasFailed) return children;
    return (
      <div className={className}>
        {isEditor && <OnlyLetters />}
        <div className="select-text whitespace-pre-wrap [overflow-wrap:anywhere]">{readLetters(letters)}</div>
      </div>
    );
  }
}

function readLetters(letters: () => string): string {
  try {
    return letters();
  } catch (error) {
    console.error('[TextBoundary] Not even its letters can be read:', error);
    return '';
  }
}

/** Why a text can't be changed. */
export function OnlyLetters() {
  const { t } = useTranslation('common');
  return (
    <p role="status" className="mb-3 text-muted-foreground text-sm">
      {t('onlyLetters')}
    </p>
  );
}
