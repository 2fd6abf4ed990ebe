/*
 * Lists the steps that can be added by hand and builds a new one from a picked key. The menu reads
 * `GROUPS`, `PALETTE` and `paletteReady`; `paletteStep` then makes the step, with `toolCall`
 * supplying the service, tool and arguments where a tool is called. Parts that only the user can
 * know start blank, which `flowIncomplete` reports until they are filled. A new key needs an entry
 * in `PALETTE` as well as a case in one of the switches.
 */
import type { AutomationStep, JsonValue, ToolStep } from '#shared/automations/program.ts';
import { isMcpService, type McpService } from '#shared/automations/services.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';

/** The steps that can be added by hand, and what each begins with. */

export type PaletteKey =
  | 'filter'
  | 'repeat'
  | 'aiWrite'
  | 'slackSend'
  | 'notionCreate'
  | 'notionAppend'
  | 'githubIssue'
  | 'orvoAppend';

/** In the order in which they are offered. */
export const GROUPS = ['flow', 'note', 'services'] as const;

/**
 * One line of the menu. The text is stored as a key and translated when it is drawn or when a step
 * is made.
 */
export interface PaletteEntry {
  readonly key: PaletteKey;
  readonly labelKey: string;
  readonly group: (typeof GROUPS)[number];
  /** A kind of step, or the service that it reaches. */
  readonly icon: 'filter' | 'repeat' | 'ai' | 'orvo' | McpService;
}

/**
 * The order counts only within a group, since the menu filters by group first.
 */
export const PALETTE: readonly PaletteEntry[] = [
  { key: 'filter', labelKey: 'automationPaletteFilter', group: 'flow', icon: 'filter' },
  { key: 'repeat', labelKey: 'automationPaletteRepeat', group: 'flow', icon: 'repeat' },
  { key: 'aiWrite', labelKey: 'automationPaletteAiWrite', group: 'note', icon: 'ai' },
  { key: 'slackSend', labelKey: 'automationPaletteSlackSend', group: 'services', icon: 'slack' },
  { key: 'notionCreate', labelKey: 'automationPaletteNotionCreate', group: 'services', icon: 'notion' },
  { key: 'notionAppend', labelKey: 'automationPaletteNotionAppend', group: 'services', icon: 'notion' },
  { key: 'githubIssue', labelKey: 'automationPaletteGithubIssue', group: 'services', icon: 'github' },
  { key: 'orvoAppend', labelKey: 'automationPaletteOrvoAppend', group: 'note', icon: 'orvo' },
];

/**
 * The icon doubles as the name of the service. An icon that names no MCP service, such as
 * 'filter', makes the entry ready whatever is connected.
 */
export const paletteReady = ({ icon }: PaletteEntry, connected: readonly McpService[]): boolean =>
  !isMcpService(icon) || connected.includes(icon);

/** `previous`: the step right above. The new one may use its result, where it has one. */
export function paletteStep(
  key: PaletteKey,
  id: string,
  t: TextLookup,
  previous?: AutomationStep,
): AutomationStep {
  // Translated now and stored in the step as plain text. Each key has an entry above, so the empty
  // fallback only satisfies the type.
  const label = t(PALETTE.find((entry) => entry.key === key)?.labelKey ?? '');
  // Only these two kinds count as having a result. TypeScript carries this check over to
  // `previous.id` below, which works as long as `previous` is never reassigned.
  const hasResult = previous?.kind === 'tool' || previous?.kind === 'ai';
  // A step above with the id 's1' gives '{{s1}}'.
  const result = hasResult ? `{{${previous.id}}}` : undefined;
  switch (key) {
    case 'filter': {
      // With a result above, the filter is complete at once, because 'not_empty' compares with no
      // words. Otherwise it starts on the note's folder with blank words, which count as unfilled.
      const when = result
        ? ({ value: result, test: 'not_empty' } as const)
        : ({ value: '{{note.folder}}', test: 'contains', text: '' } as const);
      return { kind: 'filter', id, label, when };
    }
    case 'repeat':
      // The empty list of steps is reported first, and a blank `over` only once there is a step
      // inside.
      return { kind: 'repeat', id, label, over: result ?? '', steps: [] };
    case 'aiWrite':
      return { kind: 'ai', id, label, instruction: '', output: 'text' };
    default:
      // Tool steps don't take the result above: their texts start with values of the note.
      return { kind: 'tool', id, label, ...toolCall(key, t) };
  }
}

/** The values are named in the user's language once, and keep these names. */
function toolCall(
  key: Exclude<PaletteKey, 'filter' | 'repeat' | 'aiWrite'>,
  t: TextLookup,
): Pick<ToolStep, 'service' | 'tool' | 'args' | 'argNames' | 'argLabels'> {
  // There is no default, so under strict null checks a key without a case fails to compile.
  switch (key) {
    case 'slackSend':
      // `argNames` names an argument, so a blank channel can be asked for in the user's words
      // instead of as 'channel_id'.
      return {
        service: 'slack',
        tool: 'slack_send_message',
        args: { channel_id: '', message: '{{note.summary}}' },
        argNames: { channel_id: t('automationArgChannel'), message: t('automationArgMessage') },
      };
    case 'notionCreate': {
      const page: JsonValue = { properties: { title: '{{note.title}}' }, content: '{{note.summary}}' };
      // `unfilled` looks for a blank `page_id` directly inside an argument, which is how this
      // nested parent is found to be open.
      return {
        service: 'notion',
        tool: 'notion-create-pages',
        args: { parent: { page_id: '' }, pages: [page] },
        argNames: { parent: t('automationArgParentPage'), pages: t('automationArgPages') },
      };
    }
    case 'notionAppend':
      // `argLabels` names a value rather than an argument: the fixed command is given words that a
      // user can read.
      return {
        service: 'notion',
        tool: 'notion-update-page',
        args: {
          page_id: '',
          command: 'insert_content',
          content: '{{note.summary}}',
          position: { type: 'end' },
        },
        argNames: { page_id: t('automationArgPage'), content: t('automationArgContent') },
        argLabels: { command: t('automationArgAppendEnd') },
      };
    case 'githubIssue':
      // Both `owner` and `repo` start blank. The check goes through the arguments in this order,
      // so the owner is asked for first.
      return {
        service: 'github',
        tool: 'issue_write',
        args: { method: 'create', owner: '', repo: '', title: '{{note.title}}', body: '{{note.summary}}' },
        argNames: {
          owner: t('automationArgOwner'),
          repo: t('automationArgRepo'),
          title: t('automationArgTitle'),
          body: t('automationArgBody'),
        },
        argLabels: { method: t('automationArgCreate') },
      };
    case 'orvoAppend':
      // No argument is blank here, so this step is complete as soon as it is added.
      return {
        service: 'orvo',
        tool: 'orvo_append_to_note',
        args: { text: '{{note.summary}}' },
        argNames: { text: t('automationArgText') },
      };
  }
}
