import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import type { CloudAccounts } from './accounts.ts';
import type { ServiceServer } from './server.ts';
import { addTranscriptionJobRoutes, type CloudFileJobs } from './transcription-jobs.ts';

export interface HeardSpeech {
  service: 'standard' | 'high-accuracy' | 'chatgpt';
  /** The address of the signed-in user, or the id of the ChatGPT account. */
  user: string | null;
  seconds: number;
  language: string | null;
  prompt: string | null;
}

export interface CloudTranscription {
  /** Every stretch of speech that was written down, oldest first. */
  readonly heard: HeardSpeech[];
  /** What a stretch says; at first "Stretch 1.", "Stretch 2.", … */
  write: (speech: HeardSpeech, number: number) => string | Promise<string>;
  hasHighAccuracy: boolean;
  /** Access tokens of ChatGPT subscriptions. */
  readonly subscriptions: Set<string>;
  /** What the user may still have written down. */
  secondsLeft: number;
  /** False when less is left. */
  takeAllowance(seconds: number): boolean;
  /** Whole files, which take their time. */
  readonly files: CloudFileJobs;
}

/**
 * Three services that write down speech: the one of the AI gateway, its more accurate one, and that of a ChatGPT
 * subscription. They take the sound apart as real ones do, and say what the test wants.
 */
export function addTranscriptionRoutes(server: ServiceServer, accounts: CloudAccounts): CloudTranscription {
  const takeAllowance = (seconds: number) => {
    if (transcription.secondsLeft < seconds) return false;
    transcription.secondsLeft -= seconds;
    return true;
  };
  const transcription: CloudTranscription = {
    heard: [],
    write: (_speech, number) => `Stretch ${number}.`,
    hasHighAccuracy: true,
    subscriptions: new Set(),
    secondsLeft: Number.POSITIVE_INFINITY,
    takeAllowance,
    files: addTranscriptionJobRoutes(server, accounts, { takeAllowance }),
  };

  async function hear(
    service: HeardSpeech['service'],
    user: string | null,
    request: Request,
    field: string,
  ): Promise<Response> {
    const form = await request.formData();
    const file = form.get(field);
    if (!(file instanceof File)) return Response.json({ error: `No file in "${field}"` }, { status: 400 });
    const sound = Buffer.from(await file.arrayBuffer());
    const isWave = sound.toString('latin1', 0, 4) === 'RIFF' && sound.readUInt32LE(24) === SAMPLE_RATE;
    if (!isWave) return Response.json({ error: 'Unknown sound' }, { status: 415 });
    const seconds = (sound.length - 44) / 2 / SAMPLE_RATE;
    if (service !== 'chatgpt' && !takeAllowance(seconds)) {
      return Response.json({ error: 'quota' }, { status: 429 });
    }
    const textOf = (name: string) => form.get(name)?.toString() ?? null;
    const speech = { service, user, seconds, language: textOf('language'), prompt: textOf('prompt') };
    const text = await transcription.write(speech, transcription.heard.push(speech));
    return Response.json({ text, segments: text ? [{ start: 0, end: seconds, text }] : [] });
  }

  server.on(
    'POST',
    '/ai/transcribe',
    accounts.asUser(({ email }, request) => hear('standard', email, request, 'audio')),
  );
  server.on(
    'POST',
    '/ai/transcribe/high-accuracy',
    accounts.asUser(({ email }, request) => hear('high-accuracy', email, request, 'audio')),
  );
  server.on(
    'GET',
    '/ai/transcribe/high-accuracy',
    accounts.asUser(() => Response.json({ available: transcription.hasHighAccuracy })),
  );
  server.on('POST', '/chatgpt/transcribe', (request) => {
    const token = request.headers.get('authorization')?.replace(/^Bearer /, '') ?? '';
    if (!transcription.subscriptions.has(token)) return new Response('Unauthorized', { status: 401 });
    return hear('chatgpt', request.headers.get('ChatGPT-Account-Id'), request, 'file');
  });
  return transcription;
}
