import * as v from 'valibot';
import { type ApiServiceDefinition, newApiServiceSchema } from '#shared/chat/tools/api-services.ts';
import type { AllowedProgram } from '#shared/chat/tools/program-call.ts';
import { operation, programDomain } from './operation.ts';

/** What chats may use on this computer, whoever is signed in. */

export const apiKeys = programDomain({ insideOnly: true }).operations({
  /** The services with a saved key, by name. No key ever comes back. */
  list: operation([]).answers<ApiServiceDefinition[]>(),
  /**
   * The service and the new one as the call names them, the key, and the host that the user has seen. Errors:
   * "api_key_invalid", "api_service_invalid", "api_service_changed".
   */
  save: operation([
    v.string(),
    v.nullish(newApiServiceSchema),
    v.string(),
    v.string(),
  ]).answers<ApiServiceDefinition>(),
  /** False when there was none. */
  remove: operation([v.string()]).answers<boolean>(),
});

export const cliTools = programDomain({ insideOnly: true }).operations({
  /** Programs that the user has allowed in chats, in that order; those that Orvo knows need no leave. */
  listAllowed: operation([]).answers<AllowedProgram[]>(),
  /** False when it wasn't allowed. */
  removeAllowed: operation([v.string()]).answers<boolean>(),
});
