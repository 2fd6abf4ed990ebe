/*
 * Holds the built-in services as plain data: where each is reached, how it takes its key, and what
 * a model should know before calling it. `resolveApiService` looks here before it turns to saved
 * or newly described services, so an entry wins over a saved one with the same id. The import is
 * of a type only, which keeps the two modules from needing each other at run time.
 */
import type { ApiServiceDefinition } from './api-services.ts';

/** What Orvo itself knows of services, and tells models about them. */
export interface CatalogApiService extends ApiServiceDefinition {
  /**
   * Required here, though optional in the definition it extends: a catalog service can't do
   * without a page for its key.
   */
  keyPageUrl: string;
  /** Sent with every request. */
  headers?: Readonly<Record<string, string>>;
  /** Bodies are JSON otherwise. */
  bodyFormat?: 'form';
  /** The service does what it is asked twice under the same value of this header only once. */
  idempotencyHeader?: string;
  /**
   * Tells what a request can't show by itself, such as units: with Stripe, 12.50 dollars are sent
   * as 1250.
   */
  guide: string;
}

/**
 * Ids have to be lowercase, because `resolveApiService` trims and lowercases what it is given: "
 * GitHub " finds "github", but an entry with the id "GitHub" would never be found. Entries are
 * returned without passing `apiServiceProblem`, so its rules for hosts and headers have to be kept
 * by hand.
 */
export const API_SERVICE_CATALOG: readonly CatalogApiService[] = [
  {
    id: 'stripe',
    name: 'Stripe',
    host: 'api.stripe.com',
    auth: { type: 'bearer' },
    bodyFormat: 'form',
    idempotencyHeader: 'Idempotency-Key',
    keyPageUrl: 'https://dashboard.stripe.com/apikeys',
    guide:
      'Stripe API v1 (/v1/...). Bodies are form-encoded; nested objects and arrays become bracket keys. Amounts are in the smallest currency unit. A key that begins with sk_test_ acts on test mode only.',
  },
  {
    id: 'github',
    name: 'GitHub',
    host: 'api.github.com',
    auth: { type: 'bearer' },
    headers: { Accept: 'application/vnd.github+json', 'X-GitHub-Api-Version': '2022-11-28' },
    keyPageUrl: 'https://github.com/settings/personal-access-tokens/new',
    guide:
      'GitHub REST API. A fine-grained token reaches only the repositories and permissions chosen when it was made, so a 404 or 403 can mean the token lacks access.',
  },
  {
    id: 'notion',
    name: 'Notion',
    host: 'api.notion.com',
    auth: { type: 'bearer' },
    headers: { 'Notion-Version': '2022-06-28' },
    keyPageUrl: 'https://www.notion.so/profile/integrations',
    guide:
      'Notion API version 2022-06-28 (/v1/...). The integration sees only pages shared with it (page ••• menu → Connections); when a page is missing, tell the user to share it with the integration.',
  },
  {
    id: 'linear',
    name: 'Linear',
    host: 'api.linear.app',
    auth: { type: 'header', name: 'Authorization' },
    keyPageUrl: 'https://linear.app/settings/account/security',
    guide:
      'Linear’s GraphQL API: call it with POST to /graphql and a JSON body with the members query (the query text) and variables (an object).',
  },
  {
    id: 'figma',
    name: 'Figma',
    host: 'api.figma.com',
    auth: { type: 'header', name: 'X-Figma-Token' },
    keyPageUrl: 'https://www.figma.com/settings',
    guide:
      'Figma REST API (/v1/...): read files and post comments. It cannot edit designs; say so instead of trying.',
  },
  {
    id: 'airtable',
    name: 'Airtable',
    host: 'api.airtable.com',
    auth: { type: 'bearer' },
    keyPageUrl: 'https://airtable.com/create/tokens',
    guide:
      'Airtable Web API: /v0/{baseId}/{tableIdOrName}. A personal access token reaches only the scopes and bases chosen when it was made.',
  },
];

/**
 * Compares exactly, so callers normalize the id first. Undefined is an ordinary answer, after
 * which `resolveApiService` goes on to the saved services.
 */
export const findCatalogApiService = (id: string): CatalogApiService | undefined =>
  API_SERVICE_CATALOG.find((service) => service.id === id);
