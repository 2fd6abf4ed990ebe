import { randomUUID } from 'node:crypto';
import { statfs } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import type { SupportLogResult } from '#bridge/contract/support.ts';
import { getSupportedStartupLanguage } from '#main/foundation/settings/language.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { recordStartupIncident } from '#main/telemetry/error-reports.ts';
import type { Desktop, DesktopProcess, Dialogs } from '#platform/desktop/desktop.ts';
import { startupLogDialogTexts } from '#resources/texts/core-dialogs.ts';
import { INSTALLER_PATIENCE_MS } from '../constants.ts';
import { sendSupportLogs } from '../support-logs/send.ts';
import { recentReceipt, rememberSupportLogResult } from '../support-logs/startup-log-state.ts';

/** The application itself may be what can't be loaded: what belongs to it is imported where it is used. */

export interface StartupFailureCopy {
  title?: string;
  message?: string;
  detail?: string;
  /** Only an update helps: the notes were written by a newer Orvo. */
  offerUpdate?: boolean;
}

export interface FailedStart {
  readonly program: DesktopProcess;
  /** It may be what failed. */
  readonly desktop: Desktop | Promise<Desktop>;
}

type Texts = ReturnType<typeof startupLogDialogTexts>;
type Choice = 'close' | 'send' | 'update';

/** What the browser writes at its first start. */
const START_NEEDS_BYTES = 10 * 1024 * 1024;

let pending: Promise<void> | null = null;
let stage = 'modules';

/** How far the start has come; support reads it with the logs of a failed one. */
export function markSupportStartupStage(reached: string): void {
  stage = reached;
}

/** Tells the user that Orvo can't start, and helps where it can; done when the user is. Shown once, whoever calls. */
export function reportSupportStartupFailure(
  start: FailedStart,
  copy: StartupFailureCopy = {},
): Promise<void> {
  pending ??= helpUser(start, copy).catch((error) => {
    console.error('[Startup] The failure could not be shown:', error);
  });
  return pending;
}

async function helpUser({ program, desktop }: FailedStart, copy: StartupFailureCopy): Promise<void> {
  const incidentId = recordStartupIncident('Orvo could not start');
  const dialogs = await findDialogs(desktop);
  const texts = startupLogDialogTexts(program.locale());
  const isExplained = copy.message !== undefined;
  const choice = await askUser(dialogs, texts, (!isExplained && (await fullDiskCopy(program))) || copy);
  if (choice === 'update') await update(program, await desktop, texts);
  if (choice === 'send') await sendLogs(program, dialogs, texts, incidentId);
}

/** On a disk that is as good as full anything may fail without saying why, the browser first of all. */
async function fullDiskCopy(program: DesktopProcess): Promise<StartupFailureCopy | null> {
  const folder = program.userData();
  const room = await statfs(folder).catch(() => null);
  if (!room || room.bavail * room.bsize > START_NEEDS_BYTES) return null;
  const { troubleTexts } = await import('#resources/texts/trouble.ts');
  const { fullDisk } = troubleTexts[getSupportedStartupLanguage(program)];
  return { ...fullDisk, detail: `${fullDisk.detail}\n${folder}` };
}

/** Dialogs need no window: they come even where the browser that draws windows is missing. */
async function findDialogs(desktop: FailedStart['desktop']): Promise<Dialogs> {
  try {
    return (await desktop).dialogs;
  } catch {
    const { createDialogs } = await import('#platform/desktop/linux/dialogs.ts');
    return createDialogs();
  }
}

async function askUser(dialogs: Dialogs, texts: Texts, copy: StartupFailureCopy): Promise<Choice> {
  const { title = texts.title, message = texts.title, detail = texts.detail, offerUpdate = false } = copy;
  const choices: Choice[] = offerUpdate ? ['update', 'send', 'close'] : ['close', 'send'];
  const pressed = await dialogs.messageBox({
    kind: 'error',
    title,
    message,
    detail: offerUpdate ? detail : `${detail}\n\n${texts.disclosure}`,
    buttons: choices.map((choice) => texts[choice]),
    defaultButton: 0,
    cancelButton: choices.indexOf('close'),
  });
  return choices[pressed] ?? 'close';
}

async function update(program: DesktopProcess, desktop: Desktop, texts: Texts): Promise<void> {
  const { DatabaseMigrationWindowService } = await import('#main/database/start/migration-window.ts');
  const { createAppUpdater } = await import('../updates/app-updater.ts');
  const window = new DatabaseMigrationWindowService(desktop);
  await window
    .show({ title: texts.updatingTitle, message: texts.updatingMessage, detail: texts.updatingDetail })
    .catch((error) => console.warn('[Startup] The update goes on without its window:', error));
  if (await createAppUpdater(program).installNow()) await sleep(INSTALLER_PATIENCE_MS);
  await window.hide();
  const page = serviceSetting('downloadPageUrl');
  if (page) await desktop.system.openAddress(page);
}

async function sendLogs(
  program: DesktopProcess,
  dialogs: Dialogs,
  texts: Texts,
  incidentId: string,
): Promise<void> {
  const receipt = recentReceipt();
  const result: SupportLogResult = receipt
    ? { ok: true, receipt }
    : await sendSupportLogs(program, {
        incidentId,
        mode: 'manual',
        trigger: 'startup_failure',
        failedRunId: randomUUID(),
        failedAppVersion: program.version,
        failureStage: stage,
        timeoutMs: 10_000,
      });
  if (!receipt) rememberSupportLogResult(result);
  await dialogs.messageBox({
    kind: result.ok ? 'info' : 'warning',
    title: texts.title,
    message: result.ok ? texts.sent : texts.failed,
    detail: result.ok ? result.receipt.code : texts.failureDetail,
    buttons: [texts.close],
  });
}
