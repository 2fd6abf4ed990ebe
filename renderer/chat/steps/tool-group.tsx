import { ChevronDown, ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { StatusShimmer } from '#renderer/kit/status-shimmer.tsx';
import { useChoice } from './choices.ts';
import { ReplyBlock } from './reply-block.tsx';

/** One call of a tool, as its row shows it. */
export interface ToolCallRow {
  icon: ReactNode;
  label: string;
  status: 'running' | 'done' | 'failed';
  /** What came back, or what was asked while it runs. */
  reply?: string | undefined;
  /** At the end of the row. */
  after?: ReactNode;
}

interface MergedCall extends ToolCallRow {
  count: number;
}

/** Neighbours that say the same become one row, which shows the last of them. */
function mergeCalls(calls: readonly ToolCallRow[]): MergedCall[] {
  const merged: MergedCall[] = [];
  for (const call of calls) {
    const last = merged.at(-1);
    if (last && !call.after && !last.after && last.label === call.label && last.status === call.status) {
      merged[merged.length - 1] = { ...call, count: last.count + 1 };
    } else merged.push({ ...call, count: 1 });
  }
  return merged;
}

interface ToolGroupProps {
  icon: ReactNode;
  /** Of the services that the calls went to. */
  names: readonly string[];
  calls: readonly ToolCallRow[];
  working: boolean;
  /** Tells the groups of one message apart. */
  name?: string;
}

/** Calls that followed each other. Open while there is work to watch, unless the user chose otherwise. */
export function ToolGroup({ icon, names, calls, working, name }: ToolGroupProps) {
  const { t, i18n } = useTranslation('common');
  const [chosen, choose] = useChoice(name);
  const isOpen = chosen ?? working;
  const rows = mergeCalls(calls);
  const moving = rows.findLastIndex(({ status }) => status === 'running');
  const services = new Intl.ListFormat(i18n.language, { type: 'conjunction' }).format(new Set(names));
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <div className="flex flex-col text-sm">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => choose(!isOpen)}
        className="flex w-fit max-w-full items-center gap-2 rounded-sm py-0.5 text-muted-foreground outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring [&>svg]:shrink-0"
      >
        {icon}
        <span className="truncate">{t('automationUsedServices', { services })}</span>
        <Chevron aria-hidden className="size-4" />
      </button>
      {isOpen && (
        <ul className="mt-1 ml-2 flex flex-col border-l pl-3">
          {rows.map(({ count, ...row }, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: calls only ever come at the end, and rows stay in their places
            <li key={place}>
              <ToolRow
                {...row}
                label={count > 1 ? `${row.label} · ${t('automationCallCount', { count })}` : row.label}
                still={place !== moving}
                {...(name !== undefined && { name: `${name}:${place}` })}
              />
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}

/** A call that opens onto its reply. One that runs moves, unless it is `still`. */
export function ToolRow({
  icon,
  label,
  status,
  reply,
  after,
  still = false,
  name,
}: ToolCallRow & { still?: boolean; name?: string }) {
  const [isOpen = false, setOpen] = useChoice(name);
  const hasFailed = status === 'failed';
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <div className="flex flex-col">
      <div className="flex items-center gap-2">
        <button
          type="button"
          disabled={!reply}
          aria-expanded={reply ? isOpen : undefined}
          onClick={() => setOpen(!isOpen)}
          className={cn(
            'flex min-w-0 items-center gap-2 rounded-sm py-0.5 text-left outline-none focus-visible:ring-2 focus-visible:ring-ring [&>svg]:shrink-0',
            hasFailed ? 'text-destructive' : 'text-muted-foreground enabled:hover:text-foreground',
          )}
        >
          {icon}
          {status === 'running' && !still ? (
            <StatusShimmer role="presentation" className="truncate">
              {label}
            </StatusShimmer>
          ) : (
            <span className="truncate">{label}</span>
          )}
          {reply && <Chevron aria-hidden className="size-3.5" />}
        </button>
        {after}
      </div>
      {hasFailed && reply && !isOpen && (
        <p className="mb-1 ml-6 line-clamp-3 whitespace-pre-line break-words text-destructive/80 text-xs">
          {reply}
        </p>
      )}
      {reply && isOpen && <ReplyBlock text={reply} />}
    </div>
  );
}
