import type { AccountTransferStatus } from '#bridge/contract/accounts.ts';
import type { OperationName } from '#bridge/contract/contract.ts';
import { declarationOf, isOfProgram } from '#bridge/contract/names.ts';
import { InvalidArgumentsError } from '#bridge/server/arguments.ts';
import { OutsideCallRefusedError, windowlessEvent } from '#bridge/server/caller.ts';
import { runOperation } from '#bridge/server/registry.ts';
import type { Core } from '#main/foundation/room.ts';
import { CLIENT_HEADER } from '#shared/outside-api.ts';
import { agentClient, type CallFailure, trackAgentCall } from './clients.ts';
import { signatureOf } from './guide.ts';
import { findOpenOperation, refreshSwitchedOff } from './open-operations.ts';
import { checkOutsideCall } from './outside-rules.ts';
import type { ApiRequest } from './router.ts';
import { readWord, withoutNulls } from './schema-parts.ts';
import { outsideStorageValues } from './settings-rules.ts';

export interface CallNeeds extends Pick<Core, 'accounts' | 'flushPendingSaves'> {
  /** Remembers when the program last used Orvo. */
  readonly recordUse: (client: string) => void;
}

/** Runs an operation for a program outside, as it would for a window. */
export async function callFromOutside(
  needs: CallNeeds,
  { body, request, accountId: named }: ApiRequest,
): Promise<unknown> {
  const { channel, words } = body;
  const client = agentClient(request.headers[CLIENT_HEADER.toLowerCase()]);
  let step: CallFailure = 'bad_args';
  let operation: string | undefined;
  try {
    const given = body.args ?? words ?? [];
    if (!Array.isArray(given)) throw new Error('args must be an array');

    step = 'app_error';
    await refreshSwitchedOff();

    step = 'not_callable';
    operation = typeof channel === 'string' ? findOpenOperation(channel) : undefined;
    if (!operation) throw new OutsideCallRefusedError(`Not callable: ${textOf(channel)}`);

    // All of the call is for one account, whatever comes on screen meanwhile.
    const { accounts } = needs;
    const accountId = named === undefined ? accounts.selectedUserId : named;
    step = 'bad_args';
    const args = readArguments(operation, given, body.args === undefined);
    const check = () => checkOutsideCall(operation as string, args);
    step = 'outside_rule';
    await (isOfProgram(operation) ? check() : accounts.run(accountId, check));

    step = 'app_error';
    // The user may be typing into the notes that leave the screen.
    if (operation === 'accounts:select') await needs.flushPendingSaves();
    const run = (name: OperationName, given: readonly unknown[]) =>
      runOperation(windowlessEvent(name), name, given, accountId);
    const result = await run(operation as OperationName, args);
    const answer = await outsideResult(operation as OperationName, args, result, run);
    trackAgentCall(channel as string, client);
    needs.recordUse(client);
    return answer;
  } catch (error) {
    const needsWindow = step === 'app_error' && error instanceof OutsideCallRefusedError;
    // What else stands there may be anything, a text of the user's included.
    trackAgentCall(operation ? String(channel) : 'invalid', client, needsWindow ? 'not_callable' : step);
    if (!operation || !(error instanceof InvalidArgumentsError)) throw error;
    throw new OutsideCallRefusedError(`${error.message}. It takes ${signatureOf(operation)}`);
  }
}

async function outsideResult(
  operation: OperationName,
  args: readonly unknown[],
  result: unknown,
  run: (name: OperationName, args: readonly unknown[]) => Promise<unknown>,
): Promise<unknown> {
  if (operation === 'storage:getAll') return outsideStorageValues(args[0], result as object);
  // Windows show the way of a move, and go on with it. Outside one call is all of it.
  if (operation === 'accounts:transferPrepare') {
    const { id, sourceAccountId } = result as AccountTransferStatus;
    return run('accounts:transferResume', [sourceAccountId, id]);
  }
  return result;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : (JSON.stringify(value) ?? 'nothing'));

/** Each as the operation takes it. Words come from a terminal, everything else from a program. */
function readArguments(operation: string, given: readonly unknown[], areWords: boolean): unknown[] {
  const schemas = declarationOf(operation)?.schemas ?? [];
  if (given.length > schemas.length) {
    throw new InvalidArgumentsError(`${operation} got ${given.length} arguments`);
  }
  return given.map((one, index) => {
    const schema = schemas[index];
    if (!schema) return one;
    return withoutNulls(schema, areWords && typeof one === 'string' ? readWord(schema, one) : one);
  });
}
