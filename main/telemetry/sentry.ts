import type { ErrorEvent, NodeOptions } from '@sentry/node';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { MAXIMUM_ERROR_KEYS } from './constants.ts';
import { deviceIdOrUnknown } from './device-id.ts';
import { isIgnoredError, USER_STATE_MESSAGES } from './expected-errors.ts';
import { errorReportContexts } from './report-contexts.ts';
import { scrubTelemetryBreadcrumb, scrubTexts } from './scrubbing.ts';

/** They read sources and variables, watch our own server, write to the log, or send more than errors. */
const DISABLED_INTEGRATIONS = new Set([
  'Http',
  'OnUnhandledRejection',
  'LocalVariables',
  'LocalVariablesAsync',
  'ContextLines',
  'Modules',
  'ProcessSession',
  'RequestData',
  'Spotlight',
  'AwsLambda',
  'AwsLambdaWeb',
  'ConversationId',
]);

/** Starts error reporting where a service is set. Its code is large: it comes after the first window. */
export async function startErrorReporting(): Promise<void> {
  const dsn = projectAddress();
  if (dsn === null) return;
  const sentry = await import('@sentry/node');
  sentry.init({
    ...createSentryFreeTierOptions(),
    dsn,
    environment: 'production',
    transport: (options) =>
      sentry.createTransport(options, async ({ body }) => {
        const reply = await networkFetch(options.url, { method: 'POST', body: body as BodyInit });
        const header = (name: string) => reply.headers.get(name);
        return {
          statusCode: reply.status,
          headers: {
            'retry-after': header('retry-after'),
            'x-sentry-rate-limits': header('x-sentry-rate-limits'),
          },
        };
      }),
    beforeSend: createSentryBeforeSend(),
    beforeBreadcrumb: scrubTelemetryBreadcrumb,
  });
  // As usual it would also write each one to the log, where it stands already.
  sentry.addIntegration(sentry.onUnhandledRejectionIntegration({ mode: 'none' }));
  sentry.setUser({ id: deviceIdOrUnknown() });
  sentry.setTag('os_version', (await import('node:os')).release() || 'unknown');
}

/** The client wants the key where other addresses have a user name. */
function projectAddress(): string | null {
  const address = serviceSetting('sentryUrl');
  const key = serviceSetting('sentryKey');
  if (!address || !key) return null;
  const dsn = new URL(address);
  dsn.username = key;
  return dsn.href;
}

export function createSentryFreeTierOptions(): NodeOptions {
  return {
    sampleRate: 1,
    maxBreadcrumbs: 30,
    // Requests also go to services that the user chose, with the user's own keys: they carry nothing of ours.
    tracePropagationTargets: [],
    enableRuntimeChannelInjection: false,
    includeServerName: false,
    sendClientReports: false,
    // The default changes messages of errors that others compare.
    enhanceFetchErrorMessages: false,
    dataCollection: {
      userInfo: false,
      cookies: false,
      httpHeaders: false,
      httpBodies: [],
      databaseQueryData: false,
      genAI: { inputs: false, outputs: false },
      stackFrameVariables: false,
      frameContextLines: 0,
    },
    integrations: (defaults) => defaults.filter(({ name }) => !DISABLED_INTEGRATIONS.has(name)),
  };
}

/** Lets through each error once, and none that nobody can mend. */
export function createSentryBeforeSend(): (event: ErrorEvent) => ErrorEvent | null {
  const sent = new Set<string>();
  return (event) => {
    if (event.level === 'fatal') return withoutPrivateTexts(event);
    if (event.logger === 'console') return null;
    const [exception] = event.exception?.values ?? [];
    const message = event.message ?? exception?.value ?? '';
    const name = exception?.type ?? '';
    if (isIgnoredError(message, name)) return null;
    if (USER_STATE_MESSAGES.some((state) => message.includes(state))) return null;
    const key = `${name}:${message}`;
    if (sent.has(key)) return null;
    if (sent.size >= MAXIMUM_ERROR_KEYS) sent.clear();
    sent.add(key);
    return withoutPrivateTexts(event);
  };
}

function withoutPrivateTexts(event: ErrorEvent): ErrorEvent {
  const { message, exception, extra } = event;
  const contexts = { ...event.contexts, ...errorReportContexts() };
  return { ...event, ...scrubTexts({ message, exception, extra, contexts }) };
}
