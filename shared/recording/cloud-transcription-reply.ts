import type { CloudTranscriptionErrorCode } from './transcription-job-error.ts';

interface Reply {
  ok: boolean;
  status: number;
  headers: { get(name: string): string | null };
}

/** What kept the transcription service from writing down what it was sent; undefined for a reply that may hold text. */
export function cloudTranscriptionFailure({
  ok,
  status,
  headers,
}: Reply): CloudTranscriptionErrorCode | undefined {
  // The login page of a hotel answers in the service's place: the network isn't there yet.
  const isPage = headers.get('content-type')?.startsWith('text/html') && status < 500;
  if (isPage) return 'CLOUD_TRANSCRIPTION_NETWORK_ERROR';
  if (ok) return undefined;
  if (status === 401 || status === 403) return 'CLOUD_TRANSCRIPTION_AUTH_FAILED';
  if (status === 402 || status === 429) return 'CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED';
  return status >= 500 ? 'CLOUD_TRANSCRIPTION_SERVER_ERROR' : 'CLOUD_TRANSCRIPTION_REQUEST_REJECTED';
}
