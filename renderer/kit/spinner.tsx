import { LoaderCircle } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { cn } from './class-names.ts';

/** Something is under way whose length nobody knows. */
export function Spinner({ className }: { className?: string }) {
  const { t } = useTranslation('common');
  return <LoaderCircle role="status" aria-label={t('loading')} className={cn('animate-spin', className)} />;
}
