import * as v from 'valibot';

export const OPEN_AUTOMATION_BUILDER_TOOL_NAME = 'openAutomationBuilder';

/** What the chat hands over to the automation builder: models write it, and the card reads it. */
export const automationHandoffSchema = v.strictObject({
  request: v.pipe(
    v.string(),
    v.trim(),
    v.minLength(1),
    v.description(
      "What the automation should do, in the user's language and words, with every detail they gave in this conversation (services, channels, when it should run).",
    ),
  ),
});
