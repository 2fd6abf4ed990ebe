/*
 * Chooses the text that explains a step's result, a raw failure or a run that sent nothing. Each
 * choice is a chain of tests in which the first that fits wins, so their order is part of the
 * behaviour. A failed step's message goes through the table of known errors and is shown raw if
 * nothing there fits. The reason for a silent run comes from matching its results with the steps
 * of the program stored in that run.
 */
import { readableToolError } from '../chat/failed-calls.ts';
import type { TextLookup } from '../texts/text-lookup.ts';
import { allSteps } from './program.ts';
import { type AutomationRun, connectionNeeded, type StepResult } from './runs.ts';
import { isMcpService, NO_SUCH_SERVICE, PROGRAM_MCP_SERVICES } from './services.ts';

/** How runs went, in the user's language. All texts are of the namespace "common". */

/** Undefined for a step that has nothing to say. */
export function stepResultText(result: StepResult, t: TextLookup): string | undefined {
  const { ok, error, loop, output } = result;
  if (result.reused) return t('automationStepReused');
  // A failure without a message gives undefined, and an unknown one is shown as the service worded
  // it.
  if (!ok) return error && (knownErrorText(error, t) ?? error);
  if (result.skipped === 'ai_limit') return t('automationSkippedAiLimit');
  if (loop) {
    const { done, total } = loop;
    if (total === 0) return t('automationLoopEmpty');
    // `done` stays below `total` when the list held more items than were taken: 3 of 5 reads as
    // capped, 5 of 5 as done.
    return done < total ? t('automationLoopCapped', { done, total }) : t('automationLoopDone', { done });
  }
  if (result.empty) return t('automationStepNothingToSend');
  if (result.url) return t('automationStepCreated');
  // Only an empty string means that nothing was found; undefined passes through as nothing to say.
  return output === '' ? t('automationStepNothingFound') : output;
}

/** What services say, by the text that explains it; the first one counts. */
const KNOWN_ERRORS: readonly [said: RegExp, key: string, onlyOf?: string][] = [
  [/Slack error not_in_channel/, 'automationErrorSlackJoinChannel'],
  [/not_in_channel/, 'automationErrorSlackNotInChannel'],
  [/channel_not_found/, 'automationErrorSlackChannelNotFound'],
  [/is_archived/, 'automationErrorSlackArchived'],
  [/page_not_shared|object_not_found/, 'automationErrorNotionPageNotShared'],
  [/missing required parameter:?\s+(?<name>[\w.-]+)/i, 'automationErrorMissingValue'],
  [/^RATE_LIMIT_EXCEEDED$/, 'automationErrorAiQuotaSpent'],
  [/\b429\b|\brate[\s_-]?limit/i, 'automationErrorRateLimited'],
  [/not accessible by integration/i, 'automationErrorGitHubNoPermission'],
  [/\b404\b|not[ _]found/i, 'automationErrorGitHubNotFound', 'github'],
  [/\b404\b|not[ _]found/i, 'automationErrorNotionPageNotShared', 'notion'],
  [/\b404\b|not[ _]found/i, 'automationErrorSlackChannelNotFound', 'slack'],
  [
    /(?::\s*|\()5\d\d(?!\w)|internal server error|bad gateway|service unavailable/i,
    'automationErrorServiceBusy',
  ],
  [/validation|\b400\b|\b422\b|invalid/i, 'automationErrorRefused'],
  [/404|not[ _]found/i, 'automationErrorNotFound'],
  [/401|403|unauthori|forbidden|not_connected|not_authenticated/i, 'automationErrorAuth'],
  [/timeout|timed out|network|ECONN|ENOTFOUND|fetch failed/i, 'automationErrorNetwork'],
];

/** Longer refusals are for those who wrote the service. */
const MAX_REFUSAL_CHARS = 160;

/** Undefined for a failure that can only be shown as it is. `ofService`: that of the step that failed. */
export function knownErrorText(raw: string, t: TextLookup, ofService?: string): string | undefined {
  if (raw.startsWith(NO_SUCH_SERVICE)) return t('automationErrorNoSuchService');
  // Must come before the table, whose general sign-in entry would also match
  // 'notion_not_connected' but couldn't name the service. This form fits only when it is the whole
  // message.
  const needed = connectionNeeded(raw);
  if (needed) {
    const key =
      needed.reason === 'sign_in' ? 'automationErrorServiceSignIn' : 'automationErrorServiceConnect';
    return t(key, { service: PROGRAM_MCP_SERVICES[needed.service].name });
  }
  // The display name goes into texts, while the table's `onlyOf` is compared with the raw
  // `ofService`. A service outside the known ones gets no name.
  const service = ofService && isMcpService(ofService) ? PROGRAM_MCP_SERVICES[ofService].name : undefined;
  // Narrow patterns stand before broad ones: 'Slack error not_in_channel' would also match the
  // plain 'not_in_channel' after it.
  for (const [said, key, onlyOf] of KNOWN_ERRORS) {
    const match = (!onlyOf || onlyOf === ofService) && said.exec(raw);
    if (!match) continue;
    // Without a name there is nobody to say is limiting, so the general busy text is used.
    if (key === 'automationErrorRateLimited' && !service) return t('automationErrorServiceBusy');
    // Named groups become values of the text: 'missing required parameter: channel_id' fills
    // `name` with 'channel_id'.
    if (key !== 'automationErrorRefused') return t(key, { ...match.groups, service });
    const message = readableToolError(raw);
    // A refusal is told when readableToolError could change the raw message or when that has at
    // most 160 characters. Otherwise the loop goes on, so a later entry may still explain it.
    if (service && (message !== raw || raw.length <= MAX_REFUSAL_CHARS)) return t(key, { service, message });
  }
  return undefined;
}

/** Why a run that went well has sent nothing; undefined when nothing tells. */
export function stopReason({ program, results }: AutomationRun, t: TextLookup): string | undefined {
  // Flattened, so that results of steps inside loops and branches find their step too.
  const steps = new Map(allSteps(program.steps).map((step) => [step.id, step]));
  // The array's presence counts, not its length: a thing handled earlier may have made no address.
  if (results.some(({ handledBefore }) => handledBefore)) return t('automationStopHandledBefore');

  // An empty 'item' concerns one round of a loop, so it doesn't explain the whole run.
  const lacking = results.find(({ nothingFrom }) => nothingFrom && nothingFrom !== 'item');
  if (lacking) {
    const step = steps.get(lacking.actionId)?.label ?? '';
    const source = steps.get(lacking.nothingFrom ?? '');
    // `nothingFrom` may also be 'note', 'now' or 'live'; those aren't looked up as steps here, so
    // no source is found.
    if (!source) return t('automationStopNoteEmpty', { step });
    const key = source.kind === 'ai' ? 'automationStopAiWroteNothing' : 'automationStopFoundNothing';
    return t(key, { from: source.label, step });
  }
  // Other steps can have 'no' as their output as well, so the kind is checked after the step is
  // found. With several refusing filters, the first in the order of the results is named.
  const condition = results
    .filter(({ output }) => output === 'no')
    .map(({ actionId }) => steps.get(actionId))
    .find((step) => step?.kind === 'filter');
  return condition && t('automationStopCondition', { condition: condition.label });
}
