import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import './stage.css';

/**
 * The picture at the top of a step, 520 pixels wide, and lower where the step's texts are long. What it holds is placed absolutely. Its colours are `--stage-ink`
 * for text and filled marks, `--stage-soft` for lesser text, `--stage-hair` for thin lines, `--stage-paper` for a picked
 * row and `--stage-card` for cards and badges: `text-(--stage-soft)`.
 */
export function StepStage({
  size = 'small',
  className,
  children,
}: {
  size?: 'small' | 'full';
  className?: string;
  children: ReactNode;
}) {
  const { i18n } = useTranslation();
  return (
    <div
      lang={i18n.language}
      className={cn(
        'onboarding-stage relative w-full overflow-hidden rounded-lg',
        size === 'full' ? 'aspect-[13/7] min-h-[230px]' : 'h-[200px] min-h-[170px]',
        className,
      )}
    >
      {children}
    </div>
  );
}
