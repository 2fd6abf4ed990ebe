/*
 * Shows the saved keys and the allowed programs as two lists, with a button on each row to take it
 * back. Both get their entries from `useRemovable`, which loads them when the list appears and
 * again after each removal, and give them as rows to `RemovableList`, which draws them and hands
 * back the key of the row whose button was pressed. No entry is taken out on the spot: what is
 * shown comes from a load alone.
 */
import { KeyRound } from 'lucide-react';
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useNextRowFocus } from '#renderer/kit/use-next-row-focus.ts';

/** What the user has let chat use, to be taken back. More comes from chat itself. */

/** The services whose keys are saved. */
export function ApiKeysList() {
  const { t } = useTranslation('layout');
  // The function is passed itself, not inside a new arrow function, because `useRemovable` loads
  // again whenever it gets a different one.
  const { entries, remove } = useRemovable(api.apiKeys.list, 'Failed to load API keys:');
  return (
    <RemovableList
      title={t('plugins.apiKeysTitle')}
      description={t('plugins.apiKeysDescription')}
      rows={entries.map(({ id, name, host }) => ({
        key: id,
        name,
        content: (
          <>
            <KeyRound aria-hidden className="size-4 shrink-0 text-muted-foreground" />
            <span className="truncate font-medium text-sm">{name}</span>
            <span className="truncate text-muted-foreground text-xs">{host}</span>
          </>
        ),
      }))}
      onRemove={(id) => remove(() => api.apiKeys.remove(id), t('plugins.apiKeysRemoveFailed'))}
    />
  );
}

/** The programs that chat may run without asking again. */
export function AllowedClisList() {
  const { t } = useTranslation('layout');
  const { entries, remove } = useRemovable(
    api.cliTools.listAllowed,
    'Failed to load the CLIs allowed in chat:',
  );
  // A program has no id of its own here: its name is the row's key, its label and what is sent for
  // removal, so it has to be unique in the list.
  return (
    <RemovableList
      title={t('plugins.allowedClisTitle')}
      rows={entries.map(({ program }) => ({
        key: program,
        name: program,
        content: <span className="truncate font-mono text-sm">{program}</span>,
      }))}
      onRemove={(program) =>
        remove(() => api.cliTools.removeAllowed(program), t('plugins.allowedClisRemoveFailed'))
      }
    />
  );
}

/** Empty as long as it can't be loaded. `load` and `complaint` are always the same. */
function useRemovable<Entry>(load: () => Promise<Entry[]>, complaint: string) {
  const [entries, setEntries] = useState<readonly Entry[]>([]);
  // Stays the same function as long as both arguments do. With a `load` that is new at each
  // drawing, the effect below would load, set the entries and so draw again without end. A failed
  // load is only logged: the entries from before stay, and the promise still resolves.
  const reload = useMemo(
    () => () => load().then(setEntries, (error) => console.error(complaint, error)),
    [load, complaint],
  );
  // `void` keeps the promise from being returned, since React takes what an effect returns for its
  // cleanup function.
  useEffect(() => void reload(), [reload]);
  const remove = async (work: () => Promise<unknown>, words: string) => {
    try {
      await work();
    } catch (error) {
      console.error(words, error);
      showErrorToast(words);
    }
    // Runs after a failed removal too, so that the list follows what is stored and not what was
    // tried. As the failure was caught above, the callers can leave the promise of `remove` alone.
    await reload();
  };
  return { entries, remove };
}

/**
 * `key` tells the rows apart and goes to `onRemove`, `content` is what is seen, and `name`
 * completes the button's label for screen readers, where the same word on each row would not tell
 * which one it removes.
 */
interface Row {
  readonly key: string;
  readonly name: string;
  readonly content: ReactNode;
}

function RemovableList({
  title,
  description,
  rows,
  onRemove,
}: {
  title: string;
  description?: string;
  rows: readonly Row[];
  onRemove: (key: string) => void;
}) {
  const { t } = useTranslation('layout');
  const list = useRef<HTMLUListElement>(null);
  // Has to stand before the early return: a hook that is skipped while the list is empty would
  // change the order of hooks once rows arrive.
  const focusHandlers = useNextRowFocus(rows, list);
  // The heading goes along with the rows, so nothing shows before the first load has ended, or if
  // it fails.
  if (rows.length === 0) return null;
  return (
    <section className="grid gap-2" aria-label={title}>
      <h2 className="font-medium text-sm">{title}</h2>
      {description && <p className="text-muted-foreground text-sm">{description}</p>}
      <ul ref={list} className="grid divide-y rounded-xl border bg-card" {...focusHandlers}>
        {rows.map(({ key, name, content }, index) => (
          <li key={key} data-index={index} className="flex items-center gap-2 py-2 pr-2 pl-4">
            <span className="flex min-w-0 flex-1 items-center gap-2">{content}</span>
            <Button
              variant="ghost"
              size="sm"
              aria-label={`${t('plugins.remove')}: ${name}`}
              onClick={() => onRemove(key)}
            >
              {t('plugins.remove')}
            </Button>
          </li>
        ))}
      </ul>
    </section>
  );
}
