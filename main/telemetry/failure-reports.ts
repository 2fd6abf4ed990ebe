import { captureError, captureErrorOncePerWindow } from './error-reports.ts';

export type NetworkFailureKind =
  | 'backend_5xx'
  | 'auth'
  | 'rate_limited'
  /** The request did not complete: offline, refused, too slow, given up. */
  | 'client_network'
  | 'invalid_response';

export interface NetworkFailureContext {
  /** The request in dotted snake case: "share.create". */
  operation: string;
  service: 'orvo-api' | 'orvo-cms' | 'orvo-llm' | 'external';
}

/** A reply parsed, but doesn't have the shape that was agreed on. */
export class InvalidBackendResponseError extends Error {
  override readonly name = 'InvalidBackendResponseError';
}

/** A request that failed as requests do: whoever asked is told, and nobody else. */
export class ExpectedNetworkFailureError extends Error {
  override readonly name = 'ExpectedNetworkFailureError';
  readonly context: NetworkFailureContext;
  readonly kind: NetworkFailureKind;

  constructor(context: NetworkFailureContext, kind: NetworkFailureKind, message: string) {
    super(message);
    this.context = context;
    this.kind = kind;
  }
}

/** The app API puts it on every reply; a proxy or firewall that answers in its place doesn't. */
export const ORVO_API_HEADER = 'x-orvo-api';

export function isOrvoApiResponse(reply: Response): boolean {
  return reply.headers.has(ORVO_API_HEADER);
}

export function classifyNetworkException(error: unknown): NetworkFailureKind {
  const isInvalid = error instanceof SyntaxError || error instanceof InvalidBackendResponseError;
  return isInvalid ? 'invalid_response' : 'client_network';
}

function classifyStatus(status: number): NetworkFailureKind {
  if (status >= 500 && status <= 599) return 'backend_5xx';
  if (status === 429) return 'rate_limited';
  if (status === 401 || status === 403) return 'auth';
  return 'invalid_response';
}

/** For a reply that was no success. What the caller answers to its own caller stays its decision. */
export function reportHttpResponseFailure(
  { operation, service }: NetworkFailureContext,
  reply: Response,
): NetworkFailureKind {
  const { status, statusText } = reply;
  const kind = classifyStatus(status);
  const details = { kind, operation, service, status, statusText };
  const properties = {
    network_kind: kind,
    network_operation: operation,
    network_service: service,
    http_status_code: status,
  };
  if (kind === 'backend_5xx') {
    captureError(new Error('[Network] Backend request failed'), properties);
    console.debug('[Network] Backend request failed:', details);
  }
  if (kind === 'auth' || kind === 'rate_limited') {
    const server = reply.headers.get('server');
    captureErrorOncePerWindow(
      `network-rejected:${operation}:${status}`,
      new Error('[Network] Backend request rejected'),
      {
        ...properties,
        http_from_orvo_api: isOrvoApiResponse(reply),
        ...(server !== null && { http_server_header: server }),
      },
    );
    console.debug('[Network] Backend request rejected:', details);
  }
  return kind;
}

/** For a request that threw, or a reply that could not be read. Being offline is no error to tell anybody of. */
export function reportNetworkException(
  { operation, service }: NetworkFailureContext,
  error: unknown,
): NetworkFailureKind {
  const kind = classifyNetworkException(error);
  if (kind === 'invalid_response') {
    captureError(new Error('[Network] Invalid backend response'), {
      network_kind: kind,
      network_operation: operation,
      network_service: service,
    });
    const message = error instanceof Error ? error.message : String(error);
    console.debug('[Network] Invalid backend response:', { kind, message, operation, service });
  }
  return kind;
}
