import type { AutomationProgram, AutomationScope, AutomationTrigger, JsonValue } from './program.ts';
import type { McpService } from './services.ts';

/** The conversation in which an automation is made. */

export interface ProposedAutomation {
  readonly name: string;
  readonly trigger: AutomationTrigger;
  readonly summary: string;
  readonly program: AutomationProgram;
}

export interface BuilderOption {
  readonly label: string;
  readonly value?: string | undefined;
}

/** Something that was looked up to make the automation. */
export interface BuilderLookup {
  readonly label: string;
  readonly service: string;
  readonly tool: string;
  readonly args: { readonly [name: string]: JsonValue };
  readonly status: 'running' | 'done' | 'failed';
  readonly reply?: string | undefined;
}

interface UserMessage {
  readonly role: 'user';
  readonly text: string;
  /** The value of the option that the user picked. */
  readonly choice?: string | undefined;
  readonly recommendedFromHere?: boolean | undefined;
}

export type BuilderReply = { readonly role: 'assistant' } & (
  | { readonly kind: 'text'; readonly text: string }
  | {
      readonly kind: 'question';
      readonly question: string;
      readonly options: readonly BuilderOption[];
      /** The label of one of them. */
      readonly recommended?: string | undefined;
    }
  | { readonly kind: 'connect'; readonly service: McpService }
  | { readonly kind: 'automation'; readonly automation: ProposedAutomation }
  | { readonly kind: 'try'; readonly note?: string | undefined; readonly runId?: string | undefined }
  | { readonly kind: 'register' }
);

export type BuilderMessage =
  | UserMessage
  | BuilderReply
  | {
      readonly role: 'assistant';
      readonly kind: 'lookups';
      readonly lookups: readonly BuilderLookup[];
      readonly seconds: number;
    };

export interface BuilderContext {
  readonly scope: AutomationScope;
  /** The note that is meant where none is named. */
  readonly noteId?: string | undefined;
  /** The automation that is being changed. */
  readonly editing?: ProposedAutomation | undefined;
}

export interface BuilderDraft {
  readonly id: string;
  readonly accountId: string;
  readonly context: BuilderContext;
  readonly messages: readonly BuilderMessage[];
  readonly updatedAt: string;
  /** The saved automation that it changes. */
  readonly automationId?: string | undefined;
}

export type ShownBuilderDraft = Omit<BuilderDraft, 'accountId'>;
export type NewBuilderDraft = Omit<ShownBuilderDraft, 'updatedAt'>;

export interface BuilderTurn {
  readonly lookups: readonly BuilderLookup[];
  readonly reply: BuilderReply;
}
