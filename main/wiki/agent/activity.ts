/*
 * Turns one event of a Codex turn into a short activity entry, or into undefined when there is
 * nothing to show. A starting tool is recognised by its name, an ending one by the shape of its
 * output. No state is kept between events: the item or call id goes along as `sourceId`, which
 * ties a tool's end to its start.
 */
import path from 'node:path';
import type { CodexTurnEvent } from '#main/models/codex/turn-events.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import type { WikiActivityEvent } from '#shared/wiki/records.ts';

export type WikiActivity = Omit<WikiActivityEvent, 'id' | 'timestamp'>;

/** What of a turn is worth showing. */
export function codexEventToWikiActivity(event: CodexTurnEvent): WikiActivity | undefined {
  if (event.type === 'text-delta') {
    const { delta: body, itemId: sourceId } = event;
    return { kind: 'agent_message', status: 'running', title: 'Codex', body, sourceId };
  }
  if (event.type === 'tool-start') return activityOfStart(event);
  if (event.type !== 'tool-end') return undefined;
  const { output, callId: sourceId } = event;
  const status = event.isError ? 'error' : 'completed';
  if (isPlainObject(output) && Array.isArray(output.changes)) {
    return { kind: 'file', status, title: formatFileChangeTitle(output.changes, status), sourceId };
  }
  // The mere presence of an `exitCode` key marks a command, whatever its value.
  const what = isPlainObject(output) && 'exitCode' in output ? 'Command' : 'Tool';
  return { kind: 'tool', status, title: `${what} ${event.isError ? 'failed' : 'completed'}`, sourceId };
}

function activityOfStart({
  toolName,
  input,
  callId: sourceId,
}: Extract<CodexTurnEvent, { type: 'tool-start' }>): WikiActivity {
  const values = isPlainObject(input) ? input : {};
  if (toolName === 'apply_patch') {
    const changes = Array.isArray(values.changes) ? values.changes : [];
    return { kind: 'file', status: 'running', title: formatFileChangeTitle(changes, 'running'), sourceId };
  }
  if (toolName !== 'shell') return { kind: 'tool', status: 'running', title: toolName, sourceId };
  const body = typeof values.command === 'string' ? values.command.replace(/\s+/g, ' ').trim() : '';
  // Spreading an empty string adds nothing, so without a command `body` is missing rather than
  // empty.
  return { kind: 'tool', status: 'running', title: 'Command running', sourceId, ...(body && { body }) };
}

const FILE_VERBS = { running: 'Updating', error: 'Failed to update', completed: 'Updated' };

function formatFileChangeTitle(changes: readonly unknown[], status: WikiActivity['status']): string {
  // Changes without a string path are dropped and not counted. Completed changes to topic/a.md,
  // b.md and c.md give "Updated a.md +2"; an empty list while running gives "Updating files".
  const [first = 'files', ...others] = changes.flatMap((change) =>
    isPlainObject(change) && typeof change.path === 'string' ? path.basename(change.path) : [],
  );
  return `${FILE_VERBS[status]} ${first}${others.length > 0 ? ` +${others.length}` : ''}`;
}
