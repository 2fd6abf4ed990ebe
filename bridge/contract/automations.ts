import * as v from 'valibot';
import type {
  BuilderContext,
  BuilderLookup,
  BuilderMessage,
  BuilderTurn,
  NewBuilderDraft,
  ShownBuilderDraft,
} from '#shared/automations/builder.ts';
import type { AutomationScope } from '#shared/automations/program.ts';
import type { Automation, AutomationDraft, AutomationRun } from '#shared/automations/runs.ts';
import type { McpService } from '#shared/automations/services.ts';
import { accountDomain, named, operation, unchecked } from './operation.ts';

const automationId = named('automationId', v.string());
const noteId = named('noteId', v.string());
const runId = named('runId', v.string());
/** Programs keep what a later version has added to them. */
const draft = named('draft', unchecked<AutomationDraft>());
const scope = named('scope', unchecked<AutomationScope | undefined>());
const service = named(
  'service',
  v.picklist(['slack', 'notion', 'github']),
) satisfies v.GenericSchema<McpService>;

/** A note to choose; its title may be empty. */
export interface AutomationNoteChoice {
  id: string;
  title: string;
}

/**
 * Programs that do something for the user when a note was recorded or summarised. They use the user's services and MCP
 * servers without asking again, so other programs neither write nor run them.
 */
export const automations = accountDomain<AutomationEvents>({ insideOnly: true }).operations({
  list: operation([]).answers<Automation[]>(),
  /** A program reaches the user's services without asking, so others neither write nor try one. */
  save: operation([draft]).answers<Automation>({ insideOnly: true }),
  delete: operation([automationId]).answers<void>(),
  turnOff: operation([automationId]).answers<void>(),
  /** Those whose scope covers the note. */
  forNote: operation([noteId]).answers<Automation[]>(),
  listBuilderDrafts: operation([]).answers<ShownBuilderDraft[]>(),
  saveBuilderDraft: operation([named('draft', unchecked<NewBuilderDraft>())]).answers<void>(),
  deleteBuilderDraft: operation([v.string()]).answers<void>(),
  /** The latest first. */
  listRuns: operation([]).answers<AutomationRun[]>(),
  /** Answers once the run has finished, as the next two do; with a run id it carries on from that one. */
  runNow: operation([draft, noteId, v.nullish(runId)]).answers<AutomationRun>({ insideOnly: true }),
  retry: operation([runId]).answers<AutomationRun>(),
  resend: operation([automationId, noteId]).answers<AutomationRun>(),
  /** One answer in the conversation in which an automation is made. */
  buildTurn: operation([unchecked<BuilderMessage[]>(), unchecked<BuilderContext>()]).answers<BuilderTurn>({
    windowOnly: true,
  }),
  stopTurn: operation([]).answers<void>({ windowOnly: true }),
  /** Answers once connecting has begun. */
  connectService: operation([service]).answers<void>(),
  connectedServices: operation([]).answers<McpService[]>(),
  scopeNotes: operation([scope, v.pipe(v.number(), v.integer(), v.minValue(1))]).answers<
    AutomationNoteChoice[]
  >(),
  /** Notes to try an automation on. */
  testNotes: operation([scope]).answers<AutomationNoteChoice[]>(),
});

interface AboutAutomation {
  automationId: string;
  automationName: string;
  accountId: string | null;
}

/** It ran for the note already. */
export interface AutomationResendOffer extends AboutAutomation {
  noteId: string;
}

/** It keeps failing. */
export interface AutomationFailingNotice extends AboutAutomation {
  turnedOff: boolean;
}

export interface AutomationEvents {
  changed: { accountId: string | null };
  runChanged: AutomationRun;
  failing: AutomationFailingNotice;
  resendOffer: AutomationResendOffer;
  /** To the window that asked: what its turn has looked up so far. */
  builderLookups: readonly BuilderLookup[];
}
