/*
 * Lays out the page where a build is set up, started and watched. A single call of useWikiBuild
 * holds status, choice and actions, and its result is spread into the Codex card and the settings
 * card, so both work on the same state. The choice goes down into the selects and the switch, and
 * a change comes back through choose as a whole new request. The progress card waits until there
 * is progress, while the feed comes from the caller and passes straight on to the activity list.
 */
import { BookOpen, Play, RefreshCw, Square } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { openSettingsDialog } from '#renderer/foundation/settings/open-settings.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Select, SelectContent, SelectItem, SelectTrigger } from '#renderer/kit/select.tsx';
import { Switch } from '#renderer/kit/switch.tsx';
import { CODEX_STATUS_KEYS, type CodexConnection } from '#shared/texts/wiki-texts.ts';
import type { WikiActivityEvent, WikiEffort } from '#shared/wiki/records.ts';
import { AgentActivity } from '../activity/agent-activity.tsx';
import { IngestionProgress } from './build-progress.tsx';
import { Card } from './card.tsx';
import { WikiPurgeButton } from './purge-button.tsx';
import { defaultChoice, hasFastMode, useWikiBuild, type WikiBuild } from './use-wiki-build.ts';

/** Where the wiki is built: with what, how far it is, and what the agent does meanwhile. */
export function WikiStartPanel({ feed }: { feed: readonly WikiActivityEvent[] }) {
  const { t } = useTranslation('wiki');
  // Called once here and handed down, since the hook keeps the user's choice in its own state: a
  // second call inside a card would hold another choice, which the start button would not see.
  const build = useWikiBuild();
  return (
    <div className="@container h-full overflow-y-auto [scrollbar-gutter:stable_both-edges]">
      <div className="mx-auto grid @4xl:min-h-full max-w-6xl @4xl:grid-cols-2 @4xl:grid-rows-[auto_1fr] gap-x-4 gap-y-5 px-6 pt-10 pb-8">
        <header className="@4xl:col-span-2 flex items-start gap-3">
          <BookOpen aria-hidden className="mt-0.5 size-6 shrink-0 text-muted-foreground" strokeWidth={1.5} />
          <div>
            <h1 className="font-semibold text-xl">{t('createWiki')}</h1>
            <p className="mt-1 text-muted-foreground text-sm">{t('emptyDescription')}</p>
          </div>
        </header>
        <div className="grid min-w-0 content-start gap-4">
          <WikiCodexStatusCard {...build} />
          <SettingsCard {...build} />
          {build.progress && <IngestionProgress progress={build.progress} />}
        </div>
        <AgentActivity feed={feed} />
      </div>
    </div>
  );
}

/**
 * The first obstacle in the way wins, so the order counts. Codex that is installed but signed out
 * gives 'signed-out' even if it is switched off too, and 'disabled' means that nothing but the
 * switch is missing. An undefined codex, before the status has been read, also ends up as
 * 'not-installed'; the card hides its text for that long.
 */
function connectionOf(codex: NonNullable<WikiBuild['status']>['codex'] | undefined): CodexConnection {
  if (!codex?.installed) return 'not-installed';
  if (!codex.subscriptionAuthenticated) return 'signed-out';
  return codex.enabled ? 'connected' : 'disabled';
}

/**
 * Being a Record over CodexConnection, it fails the type check when a new connection state has no
 * colour here.
 */
const DOT_COLOURS: Readonly<Record<CodexConnection, string>> = {
  'not-installed': 'bg-muted-foreground/50',
  'signed-out': 'bg-warning',
  disabled: 'bg-muted-foreground/50',
  connected: 'bg-success',
};

/**
 * Until the first status arrives the text is invisible rather than left out, so it keeps its room
 * in the card and the buttons don't jump when it appears. The button to the settings comes only
 * with 'disabled', as installing and signing in are not done by that switch.
 */
function WikiCodexStatusCard({ status, refresh }: Pick<WikiBuild, 'status' | 'refresh'>) {
  const { t } = useTranslation('wiki');
  const [isChecking, setChecking] = useState(false);
  const connection = connectionOf(status?.codex);
  const { title, description } = CODEX_STATUS_KEYS[connection];
  const check = async () => {
    setChecking(true);
    // The hook's refresh catches and logs its own errors, so the next line is reached after a
    // failed check as well. Were it to reject, the button would stay disabled and go on spinning.
    await refresh();
    setChecking(false);
  };
  return (
    <Card className="flex flex-wrap items-center gap-x-3 gap-y-2">
      <span aria-hidden className={cn('size-2.5 shrink-0 rounded-full', DOT_COLOURS[connection])} />
      {/* Nobody knows yet how it stands. */}
      <div role="status" className={cn('min-w-36 flex-1 text-sm', !status && 'invisible')}>
        <p className="font-medium">{t(title as 'codexReady')}</p>
        {description && <p className="text-muted-foreground">{t(description as 'accountWarning')}</p>}
      </div>
      {status && connection === 'disabled' && (
        <Button size="sm" onClick={() => openSettingsDialog('codex')}>
          {t('openCodexSettings')}
        </Button>
      )}
      <Button variant="outline" size="sm" disabled={isChecking} onClick={() => void check()}>
        <RefreshCw aria-hidden className={cn(isChecking && 'animate-spin')} />
        {t('refresh')}
      </Button>
    </Card>
  );
}

/**
 * Picking a model replaces the whole choice, while effort and fast mode are changed on a copy of
 * the present one and do nothing as long as there is none.
 */
function SettingsCard(build: WikiBuild) {
  const { t } = useTranslation('wiki');
  // While a build runs, the stop button stands in the place of resume. After a pause or a failure,
  // canStart is false and canResume takes over, so start and resume are never enabled together.
  const { status, choice, choose, isReady, isUpdating } = build;
  const models = status?.models ?? [];
  // Undefined as long as there is no choice. The effort list is then empty and hasFastMode gives
  // false, which disables both controls below.
  const model = models.find(({ id }) => id === choice?.modelId);
  const efforts = model?.supportedReasoningEfforts ?? [];
  // The note goes away as soon as another model is picked, even though the status may still name
  // the old one, because a choice then exists.
  const unavailable = !choice && status?.unavailableModelId;
  return (
    <Card className="grid gap-4 text-sm">
      <Row
        label={t('model')}
        note={
          unavailable && (
            <span className="text-destructive">{t('modelUnavailable', { model: unavailable })}</span>
          )
        }
      >
        {(id) => (
          <Select
            value={choice?.modelId ?? ''}
            disabled={!isReady || models.length === 0}
            onValueChange={(chosen) => {
              // The select hands back only an id, and the defaults need the model's whole record.
              const next = models.find((one) => one.id === chosen);
              // Starts from the new model's own defaults, since the effort and fast mode picked
              // for the former one may not be supported by it.
              if (next) choose(defaultChoice(next));
            }}
          >
            <SelectTrigger id={id} size="sm" className="w-48" placeholder={t('modelPlaceholder')} />
            <SelectContent>
              {models.map(({ id, name }) => (
                <SelectItem key={id} value={id}>
                  {name}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        )}
      </Row>
      <Row label={t('effortLabel')}>
        {(id) => (
          <Select
            value={choice?.effort ?? ''}
            disabled={!isReady || efforts.length === 0}
            onValueChange={(effort) => choice && choose({ ...choice, effort: effort as WikiEffort })}
          >
            <SelectTrigger id={id} size="sm" className="w-48" placeholder={t('effortDefault')} />
            <SelectContent>
              {efforts.map(({ id }) => (
                <SelectItem key={id} value={id}>
                  {t(`effort.${id}`)}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        )}
      </Row>
      <Row label={t('fastMode')} note={t('fastModeDescription')}>
        {(id) => (
          <Switch
            id={id}
            checked={choice?.fastMode ?? false}
            disabled={!isReady || !hasFastMode(model)}
            onCheckedChange={(fastMode) => choice && choose({ ...choice, fastMode })}
          />
        )}
      </Row>
      <div className="flex flex-wrap items-center gap-2">
        <Button disabled={!build.canStart} onClick={build.start}>
          <Play aria-hidden />
          {t('start')}
        </Button>
        {isUpdating ? (
          <Button variant="outline" onClick={build.stop}>
            <Square aria-hidden />
            {t('stop')}
          </Button>
        ) : (
          <Button variant="outline" disabled={!build.canResume} onClick={build.resume}>
            <Play aria-hidden />
            {t('resume')}
          </Button>
        )}
        <WikiPurgeButton className="ml-auto" />
      </div>
    </Card>
  );
}

function Row({
  label,
  note,
  children,
}: {
  label: string;
  /**
   * Left out when falsy, so a caller can pass the result of an && directly.
   */
  note?: ReactNode;
  /**
   * A function rather than plain content, because the control has to carry the id that the label's
   * htmlFor points to. Without it a click on the label would not reach the control.
   */
  children: (id: string) => ReactNode;
}) {
  const id = useId();
  return (
    <div className="flex items-center justify-between gap-4">
      <div className="min-w-0">
        <label htmlFor={id} className="font-medium">
          {label}
        </label>
        {note && <p className="text-muted-foreground text-xs">{note}</p>}
      </div>
      {children(id)}
    </div>
  );
}
