/*
 * Sends requests to a marketplace and turns their failures into errors with a readable message.
 * `ask` and `download` share one private request method, which reports network and HTTP failures
 * and lets only successful replies through. After that `ask` takes a JSON object from the reply,
 * while `download` gathers the bytes and compares them with the promised size and hash.
 */
import { createHash } from 'node:crypto';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import {
  ExpectedNetworkFailureError,
  InvalidBackendResponseError,
  type NetworkFailureContext,
  reportHttpResponseFailure,
  reportNetworkException,
} from '#main/telemetry/failure-reports.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { DOWNLOAD_TIMEOUT_MS } from './mcp/constants.ts';

/** What a marketplace offers for download, and how to tell that it came whole. */
export interface MarketplaceDownload {
  url: string;
  size: number;
  /** In lower case. */
  sha256: string;
}

/** Asks one of the cloud's marketplaces; `name` and `ware` are what its failures speak of. */
export class MarketplaceRequests {
  readonly #name: string;
  readonly #ware: string;
  readonly #operation: string;

  constructor(name: string, ware: string, operation: string) {
    this.#name = name;
    this.#ware = ware;
    this.#operation = operation;
  }

  async ask(
    address: string,
    question: 'list' | 'detail' | 'download_metadata',
  ): Promise<Record<string, unknown>> {
    const context = { operation: `${this.#operation}.${question}`, service: 'orvo-api' } as const;
    const reply = await this.#request(address, context, { headers: { Accept: 'application/json' } });
    let body: unknown;
    try {
      // Text that is no JSON and a connection that breaks while the body is read both end up here
      // as an invalid response.
      body = await reply.json();
    } catch (cause) {
      throw failure(context, new InvalidBackendResponseError((cause as Error).message, { cause }));
    }
    if (!isPlainObject(body)) throw new Error(`${this.#name} returned an unexpected response`);
    // Only `ok: false` counts as a failure. A body without `ok` is returned as it is, so callers
    // must check the fields they need.
    if (body.ok !== false) return body;
    throw new Error(
      typeof body.error === 'string' && body.error ? body.error : `${this.#name} request failed`,
    );
  }

  async download({ url, size, sha256 }: MarketplaceDownload): Promise<Uint8Array> {
    const context = { operation: `${this.#operation}.download`, service: 'external' } as const;
    const reply = await this.#request(url, context, {}, DOWNLOAD_TIMEOUT_MS);
    const pieces: Uint8Array[] = [];
    let length = 0;
    try {
      for await (const piece of reply.body ?? []) {
        pieces.push(piece);
        length += piece.length;
        // Keeps an endless reply from filling the memory. With a size of 10 and pieces of 6 and 6,
        // the loop stops at 12 and the size check below fails. Leaving the loop also cancels the
        // stream.
        if (length > size) break;
      }
    } catch (error) {
      throw failure(context, error as Error);
    }
    if (length !== size) throw new Error(`Downloaded ${this.#ware} size mismatch`);
    const bytes = Buffer.concat(pieces);
    // `digest('hex')` gives lower case letters, so a hash in upper case would never match.
    if (createHash('sha256').update(bytes).digest('hex') !== sha256) {
      throw new Error(`Downloaded ${this.#ware} failed its integrity check`);
    }
    return bytes;
  }

  async #request(
    address: string,
    context: NetworkFailureContext,
    init: RequestInit,
    timeoutMs?: number,
  ): Promise<Response> {
    const reply = await networkFetch(address, init, { timeoutMs }).catch((error) => {
      throw failure(context, error);
    });
    if (reply.ok) return reply;
    const kind = reportHttpResponseFailure(context, reply);
    throw new ExpectedNetworkFailureError(context, kind, `${this.#name} request failed (${reply.status})`);
  }
}

/**
 * Reports the failure as well as wrapping it, so call it once for each failure. It returns the
 * error, and the caller has to throw it.
 */
const failure = (context: NetworkFailureContext, error: Error) =>
  new ExpectedNetworkFailureError(context, reportNetworkException(context, error), error.message);
