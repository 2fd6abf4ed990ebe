/*
 * Shows the installed plugins with a search field, and lets the user switch, remove, install and
 * submit them. The two hooks at the end load the data: one holds the plugin list and keeps it in
 * step with state events, the other holds the sign-in state and the user's submissions. Switching
 * changes the held list at once and takes that back on failure, whereas removing and installing
 * load the list anew. The guide takes the place of the whole list, while the submit dialog lies
 * over it.
 */
import { FileDown, Hammer, Send } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { Button } from '#renderer/kit/button.tsx';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import {
  type InstalledPluginInfo,
  type PluginSubmission,
  resolveLocalizedField,
} from '#shared/plugins/marketplace.ts';
import { CreatePluginGuide } from './create-plugin-guide.tsx';
import { PluginRow } from './plugin-row.tsx';
import { Submissions } from './submissions.tsx';
import { SubmitDialog } from './submit-dialog.tsx';

/** The plugins of this computer, and the ways to more. */
export function InstalledPlugins() {
  const { t, i18n } = useTranslation('layout');
  const { plugins, setPlugins, reload } = useInstalledPlugins();
  const { isSignedIn, submissions, reloadSubmissions } = useSubmissions();
  const { confirm, confirmDialog } = useConfirmDialog();
  const [query, setQuery] = useState('');
  // Ids of the plugins whose switch still waits for an answer. It is a set because several rows
  // can wait at once, and each change builds a new one, since React would not notice a change
  // inside the old one.
  const [pending, setPending] = useState<ReadonlySet<string>>(new Set());
  const [isInstalling, setInstalling] = useState(false);
  // One value for both views, so the guide and the submit dialog can't be open together; undefined
  // means neither.
  const [opened, setOpened] = useState<'guide' | 'submit'>();
  const close = () => setOpened(undefined);

  // Works on the list held at that moment, not the one of the render that started the call, so a
  // late answer doesn't bring back old rows. An id that has left the list changes nothing.
  const switchTo = (id: string, enabled: boolean) =>
    setPlugins((held) => held.map((plugin) => (plugin.id === id ? { ...plugin, enabled } : plugin)));
  const toggle = async (id: string, enabled: boolean) => {
    setPending((held) => new Set(held).add(id));
    // The switch moves before the call answers; the catch below moves it back to the opposite of
    // what was asked.
    switchTo(id, enabled);
    try {
      await api.plugins.setEnabled(id, enabled);
    } catch (error) {
      console.error('Failed to switch plugin:', error);
      showErrorToast(t(enabled ? 'plugins.openFailed' : 'plugins.disableFailed'));
      switchTo(id, !enabled);
    }
    // Reached after success and failure alike, because the catch doesn't throw on. Only this id
    // leaves the set: with a and b waiting, the end of a leaves b locked.
    setPending((held) => new Set([...held].filter((other) => other !== id)));
  };
  const remove = async (id: string) => {
    const isWanted = await confirm({
      title: t('plugins.removeConfirmTitle'),
      description: t('plugins.removeConfirmDescription'),
      confirmLabel: t('plugins.remove'),
      variant: 'destructive',
    });
    if (!isWanted) return;
    try {
      // A failure can come as an answer whose ok is false or as a rejected call; both lead to the
      // same message.
      if (!(await api.plugins.uninstall(id)).ok) showErrorToast(t('plugins.removeFailed'));
    } catch (error) {
      console.error('Failed to remove plugin:', error);
      showErrorToast(t('plugins.removeFailed'));
    }
    // Loads the list after a failure too, so that the rows follow what the bridge reports and not
    // what was hoped for.
    await reload();
  };
  const install = async () => {
    setInstalling(true);
    try {
      // A falsy answer ends quietly, with neither a reload nor a message.
      if (await api.plugins.install()) await reload();
    } catch (error) {
      console.error('Failed to install plugin:', error);
      // An error's own message is preferred; an empty one, or a thrown value that is no Error,
      // falls back to the translated text.
      showErrorToast((error instanceof Error && error.message) || t('plugins.installFailed'));
    }
    setInstalling(false);
  };

  // Stands below all the hooks, since React needs them to run in the same order on each render.
  // The search text outlives a visit to the guide, because this component stays mounted.
  if (opened === 'guide') return <CreatePluginGuide onBack={close} />;
  const wanted = query.trim().toLowerCase();
  // Searches the name and description as shown in the current language, and the id. " Quiz " is
  // trimmed and lowered to "quiz" and finds com.example.quiz; an empty query is contained in any
  // text, so it shows the full list.
  const shown = plugins.filter(({ id, name, description = '', locales }) =>
    [
      resolveLocalizedField(locales, i18n.language, 'name', name),
      resolveLocalizedField(locales, i18n.language, 'description', description),
      id,
    ]
      .join(' ')
      .toLowerCase()
      .includes(wanted),
  );
  return (
    <div className="grid gap-4">
      <TextField
        type="search"
        aria-label={t('plugins.searchPlaceholder')}
        placeholder={t('plugins.searchPlaceholder')}
        value={query}
        onChange={({ target }) => setQuery(target.value)}
      />
      {shown.length === 0 ? (
        <p className="py-10 text-center text-muted-foreground text-sm">
          {t(plugins.length === 0 ? 'plugins.empty' : 'plugins.marketplaceNoResults')}
        </p>
      ) : (
        <ul className="grid gap-2">
          {shown.map((plugin) => (
            <PluginRow
              key={plugin.id}
              plugin={plugin}
              isPending={pending.has(plugin.id)}
              onToggle={(isOn) => void toggle(plugin.id, isOn)}
              onRemove={() => void remove(plugin.id)}
            />
          ))}
        </ul>
      )}
      {isSignedIn && <Submissions submissions={submissions} />}
      <div className="flex flex-wrap gap-2">
        <Button variant="outline" onClick={() => setOpened('guide')}>
          <Hammer aria-hidden />
          {t('plugins.createOwn')}
        </Button>
        <Button variant="outline" disabled={isInstalling} onClick={() => void install()}>
          {isInstalling ? <Spinner /> : <FileDown aria-hidden />}
          {t(isInstalling ? 'plugins.installing' : 'plugins.installFromLocal')}
        </Button>
        {availableFeatures.pluginMarketplace && (
          <Button
            variant="outline"
            onClick={() =>
              isSignedIn ? setOpened('submit') : showErrorToast(t('plugins.submitLoginRequired'))
            }
          >
            <Send aria-hidden />
            {t('plugins.submit')}
          </Button>
        )}
      </div>
      {opened === 'submit' && <SubmitDialog onClose={close} onSubmitted={reloadSubmissions} />}
      {confirmDialog}
    </div>
  );
}

function useInstalledPlugins() {
  const [plugins, setPlugins] = useState<readonly InstalledPluginInfo[]>([]);
  // Keeps its identity between renders, so the effect below doesn't subscribe anew on each one.
  // When loading fails, the list held so far stays.
  const reload = useCallback(async () => {
    try {
      setPlugins(await api.plugins.listInstalled());
    } catch (error) {
      console.error('Failed to load plugins:', error);
    }
  }, []);
  useEffect(() => {
    void reload();
    // What the subscription returns is handed to React as the effect's clean-up. An event that
    // repeats a switch already made here sets the same value again and does no harm.
    return api.plugins.onStateChanged(({ pluginId, enabled }) =>
      setPlugins((held) => held.map((plugin) => (plugin.id === pluginId ? { ...plugin, enabled } : plugin))),
    );
  }, [reload]);
  return { plugins, setPlugins, reload };
}

function useSubmissions() {
  const [isSignedIn, setSignedIn] = useState(false);
  const [submissions, setSubmissions] = useState<readonly PluginSubmission[]>([]);
  // Asks for the session first, because submissions are listed only for a signed-in user; signed
  // out, the list is emptied. The submit dialog calls this again, which also corrects a sign-in
  // state that has gone stale.
  const reloadSubmissions = useCallback(async () => {
    try {
      const { isAuthenticated } = await api.auth.getSession();
      setSignedIn(isAuthenticated);
      setSubmissions(isAuthenticated ? await api.plugins.listSubmissions() : []);
    } catch (error) {
      console.error('Failed to load submissions:', error);
    }
  }, []);
  // The void matters: an effect may return only a clean-up function, not a promise.
  useEffect(() => void reloadSubmissions(), [reloadSubmissions]);
  return { isSignedIn, submissions, reloadSubmissions };
}
