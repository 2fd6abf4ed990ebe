/*
 * Adds a gateway to language models to a service server: the model endpoint below `/ai`, an open
 * catalogue and a report of usage. Model calls and the usage report pass through the same `admit`,
 * which turns a request into a caller's name or a refusal. The routes read the returned object
 * anew on each request, so replacing its `catalog` or `usage` changes the next reply.
 */
import type { ModelCatalog, ModelDefinition } from '#shared/models/model-catalog.ts';
import type { CloudAccounts } from './accounts.ts';
import { addModelEndpoint, type ModelEndpoint, modelRefusal } from './model-endpoint.ts';
import type { ServiceServer } from './server.ts';

export interface CloudModels extends ModelEndpoint {
  /** What the cloud offers. */
  catalog: Omit<ModelCatalog, 'apiVersion'>;
  /** The allowance of everybody; without `metered` there is no limit. */
  usage: {
    metered: boolean;
    llmRemainingPercentage?: number | null;
    audioRemainingPercentage?: number | null;
    resetAt?: string | null;
  };
}

/** The gateway to language models, their catalogue, and what is left of an allowance. */
export function addModelRoutes(server: ServiceServer, accounts: CloudAccounts): CloudModels {
  // The order decides the refusal. Without `Authorization` the machine id itself names the caller,
  // but a sent `Authorization` must belong to an account: with an unknown one, even a request that
  // carries a machine id gets 401.
  function admit(request: Request): string | Response {
    if (!request.headers.has('X-Orvo-Client-Version')) return modelRefusal(400, 'missing_client_version')();
    const device = request.headers.get('X-Machine-ID');
    if (!request.headers.has('Authorization')) return device ?? modelRefusal(401, 'missing_auth')();
    return accounts.userOf(request)?.email ?? modelRefusal(401, 'invalid_api_key')();
  }

  const endpoint = addModelEndpoint(server, '/ai', admit);
  // Extends the endpoint in place instead of copying it, because its routes read `answer` from
  // that very object; in a copy, a newly set `answer` would go unnoticed.
  const models: CloudModels = Object.assign(endpoint, {
    catalog: { models: [AUTO, VESK, WRITER], groups: groupsOf([AUTO, VESK, WRITER]) },
    usage: { metered: false },
  });

  server.on('GET', '/v2/model-catalog', () =>
    Response.json({ object: 'model_catalog', data: models.catalog }),
  );
  server.on('GET', '/ai/usage', (request) => {
    const user = admit(request);
    return user instanceof Response ? user : Response.json(models.usage);
  });
  return models;
}

const AUTO: ModelDefinition = { id: 'orvo/auto', name: 'Auto', provider: 'orvo', tier: 'free' };
const VESK: ModelDefinition = {
  id: 'orvo/vesk',
  name: 'Vesk',
  provider: 'orvo',
  tier: 'vesk',
  featuredModels: ['Writer'],
};
const WRITER: ModelDefinition = { id: 'openai/writer', name: 'Writer', provider: 'openai', tier: 'vesk' };

/**
 * `extra_ai` holds just `AUTO`, whatever list is passed.
 */
const groupsOf = (models: ModelDefinition[]): ModelCatalog['groups'] => [
  { id: 'general', name: 'General', models },
  { id: 'chat', name: 'Chat', models },
  { id: 'extra_ai', name: '', models: [AUTO] },
  { id: 'meeting_notes', name: 'Meeting Notes', models },
];
