/*
 * The shared frame of cards in the chat: a header with icon, service and status, then optional
 * title, detail, content and buttons. Cards for particular calls fill its slots, and the preview
 * and content parts can be put in as children. Nothing here keeps state or decides anything; what
 * a button does is up to whoever passes it.
 */
import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';

export interface CardStatus {
  label: string;
  /**
   * Sets the colours, and done also adds a check mark. The words come from the label alone.
   */
  tone: 'waiting' | 'done' | 'off' | 'attention';
}

interface ActionCardProps {
  icon: ReactNode;
  /**
   * Serves twice: as the visible name, which may be cut off, and as the label of the whole section
   * for screen readers.
   */
  service: string;
  status?: CardStatus | undefined;
  title?: string | undefined;
  detail?: ReactNode;
  children?: ReactNode;
  /**
   * The footer is drawn only if this is truthy, so a card without buttons has no empty gap at its
   * end.
   */
  actions?: ReactNode;
}

/** Something that the user is asked about, or can go on with. */
export function ActionCard({ icon, service, status, title, detail, children, actions }: ActionCardProps) {
  return (
    <section
      aria-label={service}
      className="flex w-full max-w-md flex-col gap-2 rounded-xl border bg-card p-3.5 text-card-foreground text-sm"
    >
      {/* In a narrow panel the status goes below the name: who is asked for must be read. */}
      <header className="flex flex-wrap items-center gap-x-2 gap-y-1">
        {icon}
        <span className="min-w-16 flex-1 truncate font-medium">{service}</span>
        {status && <ActionCardStatus {...status} />}
      </header>
      {title && <p className="font-medium [overflow-wrap:anywhere]">{title}</p>}
      {detail && <div className="text-muted-foreground [overflow-wrap:anywhere]">{detail}</div>}
      {children}
      {actions && <footer className="mt-1 flex flex-wrap gap-2">{actions}</footer>}
    </section>
  );
}

/**
 * The Record type requires classes for every tone, so a new tone won't compile until it has its
 * own here.
 */
const TONES: Record<CardStatus['tone'], string> = {
  waiting: 'bg-primary/12 text-primary',
  done: 'bg-success/12 text-success',
  off: 'bg-muted text-muted-foreground',
  attention: 'bg-warning/12 text-warning',
};

export function ActionCardStatus({ label, tone }: CardStatus) {
  return (
    <span
      className={cn(
        'flex max-w-full shrink-0 items-center gap-1 rounded-full px-2 py-0.5 font-medium text-xs',
        TONES[tone],
      )}
    >
      {tone === 'done' && <Check aria-hidden className="size-3" />}
      {label}
    </span>
  );
}

export interface PreviewRow {
  /**
   * Must be unique within a card, as it is also the key of its row.
   */
  label: string;
  /**
   * Line breaks are kept, but only the first three lines are shown.
   */
  value: string;
}

export function ActionCardPreview({ rows }: { rows: readonly PreviewRow[] }) {
  // Without this an empty list would leave an empty element, which still takes up a gap in the
  // card.
  if (rows.length === 0) return null;
  return (
    <dl className="grid grid-cols-[auto_1fr] gap-x-3 gap-y-1">
      {rows.map(({ label, value }) => (
        <div key={label} className="contents">
          <dt className="text-muted-foreground">{label}</dt>
          <dd className="line-clamp-3 whitespace-pre-line [overflow-wrap:anywhere]">{value}</dd>
        </div>
      ))}
    </dl>
  );
}

/** All that a call sends, to the letter: what else the card tells of it is shortened. */
export function ActionCardContent({ content }: { content: object }) {
  const { t } = useTranslation('chat');
  return (
    <details>
      <summary className="cursor-pointer text-muted-foreground">{t('apiCallBody')}</summary>
      <pre className="mt-1 max-h-48 select-text overflow-auto rounded-md bg-muted/60 p-2 font-mono text-xs">
        {JSON.stringify(content, null, 2)}
      </pre>
    </details>
  );
}
