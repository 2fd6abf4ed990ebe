/*
 * Builds the events of product analytics and decides whose each one is. `captureEvent` fixes id,
 * time and owner at once, because `withPostHog` may hand the event to the client much later.
 * Conversions of a known user first ask the ad attribution for a click, and a launch without a
 * user may be held in module state until `identifyPostHogUser` names one.
 */
import { createHash, randomUUID } from 'node:crypto';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { type AdClick, metaRecordingAttribution } from './ad-attribution.ts';
import { deviceIdOrUnknown } from './device-id.ts';
import {
  getDistinctId,
  getReportedAppVersion,
  isPostHogRunning,
  setDistinctId,
  withPostHog,
} from './posthog.ts';

interface ProductEvent {
  readonly id: string;
  readonly name: string;
  readonly properties: Readonly<Record<string, unknown>>;
  readonly time: Date;
  readonly userId: string | null;
  readonly distinctId: string;
}

/** The events that advertisers count, by their names there. */
const CONVERSIONS: Readonly<Record<string, string>> = {
  app_started: 'OrvoAppLaunched',
  recording_started: 'OrvoRecordingStarted',
  recording_completed: 'OrvoRecordingCompleted',
  transcription_completed: 'OrvoTranscriptionCompleted',
  summary_completed: 'OrvoSummaryCompleted',
};

/** They belong to the account whose notes they are about, whichever is selected. */
const ACCOUNT_EVENTS = new Set([
  ...Object.keys(CONVERSIONS),
  'wiki_state_observed',
  'wiki_ingestion_finished',
]);

const AD_PLATFORMS: Partial<Record<NodeJS.Platform, string>> = { win32: 'windows', darwin: 'macos' };

type MarketingEventObserver = (event: string, userId: string | null) => unknown;

let identifiedUser: string | null = null;
let observer: MarketingEventObserver | null = null;
/** The start of the program, until somebody signs in whom an advertisement brought here. */
let heldLaunch: ProductEvent | null = null;

export const getIdentifiedUser = () => identifiedUser;

/** Hears of every product event, and whose it is. */
export function setMarketingEventObserver(next: MarketingEventObserver | null): void {
  observer = next;
}

/** Sends one event to product analytics, where a service is set. */
export function captureEvent(name: string, properties: Record<string, unknown> = {}): void {
  if (!isPostHogRunning()) return;
  const belongsToAccount = ACCOUNT_EVENTS.has(name);
  // With user-1 selected, a summary finished in the work of user-2 still belongs to user-2, while
  // an ordinary event goes to user-1.
  const userId = belongsToAccount ? runningUser() : identifiedUser;
  const event: ProductEvent = {
    id: randomUUID(),
    name,
    properties,
    time: new Date(),
    userId,
    distinctId: belongsToAccount ? (userId ?? deviceIdOrUnknown()) : getDistinctId(),
  };
  // The observer hears of the event now, even if it is a launch that is held back below.
  void observe(event);
  if (
    name === 'app_started' &&
    userId === null &&
    metaRecordingAttribution.waitForLaunchAccount(secondsOf(event))
  ) {
    // Only one launch can be held. An older one is sent without a user, and so without a
    // conversion, before the new one takes its place.
    if (heldLaunch) send(heldLaunch);
    heldLaunch = event;
  } else if (Object.hasOwn(CONVERSIONS, name) && userId !== null) {
    void sendAttributed(event, userId);
  } else {
    send(event);
  }
}

/** Outside the work of an account, as at the start, whoever is signed in counts. */
function runningUser(): string | null {
  const context = getAccountOperationContext();
  // An account context without a user gives null and doesn't fall back to the selected user, who
  // may be somebody else.
  return context ? (context.auth?.getCurrentUserId() ?? null) : identifiedUser;
}

async function observe({ name, userId }: ProductEvent): Promise<void> {
  // Awaiting inside the `try` covers both an observer that throws and one whose promise fails.
  try {
    await observer?.(name, userId);
  } catch {
    // Marketing must not disturb whatever the event tells of.
  }
}

async function sendAttributed(event: ProductEvent, userId: string): Promise<void> {
  // A failed lookup costs only the click: the event is still sent, with its conversion.
  const click = await metaRecordingAttribution.identifiers(userId, secondsOf(event)).catch(() => null);
  send(event, click);
}

function send(event: ProductEvent, click: AdClick | null = null): void {
  const conversion = conversionOf(event, click);
  // The order of the spreads decides: an event may override `app_version`, but nothing in it can
  // replace `meta_conversion`.
  withPostHog((client) =>
    client.capture({
      distinctId: event.distinctId,
      event: event.name,
      uuid: event.id,
      timestamp: event.time,
      properties: {
        app_version: getReportedAppVersion(),
        ...event.properties,
        ...(conversion && { meta_conversion: conversion }),
      },
    }),
  );
}

/**
 * Whole seconds, rounded down: 1999 ms give 1.
 */
const secondsOf = ({ time }: Pick<ProductEvent, 'time'>) => Math.floor(time.getTime() / 1000);

type ConversionSource = Pick<ProductEvent, 'id' | 'name' | 'properties' | 'time' | 'userId'>;

export function conversionOf(
  event: ConversionSource,
  click: AdClick | null,
  system: NodeJS.Platform = process.platform,
): Record<string, unknown> | null {
  const { id, name, properties, userId } = event;
  const platform = AD_PLATFORMS[system];
  // An inherited name such as `toString` must not pass for a conversion, hence `hasOwn`. Linux has
  // no entry among the platforms, so it gives null.
  if (!Object.hasOwn(CONVERSIONS, name) || userId === null || !platform) return null;
  const { context } = properties;
  return {
    event_name: CONVERSIONS[name],
    event_id: id,
    event_time: secondsOf(event),
    action_source: 'other',
    user_data: { external_id: [createHash('sha256').update(userId).digest('hex')], ...click },
    custom_data: { platform, ...((context === 'live' || context === 'import') && { context }) },
  };
}

/** Events now belong to this user; to the device when nobody is signed in. */
export function identifyPostHogUser(userId: string | null): void {
  identifiedUser = userId;
  if (userId === null) {
    setDistinctId(deviceIdOrUnknown());
    return;
  }
  metaRecordingAttribution.bindSelectedAccount();
  setDistinctId(userId);
  withPostHog((client) => client.identify({ distinctId: userId }));
  // Signing out returned above, so a held launch goes on waiting for the next user.
  if (!heldLaunch) return;
  // The copy keeps the id and time of the real start and changes only the owner. Clearing the held
  // one keeps a later sign-in from sending it again.
  const launch = { ...heldLaunch, userId, distinctId: userId };
  heldLaunch = null;
  void sendAttributed(launch, userId);
}
