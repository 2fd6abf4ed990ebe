import type { CloudAccounts } from './accounts.ts';
import type { ServiceServer } from './server.ts';
import type { CloudTranscription } from './transcription.ts';

export interface FileJob {
  id: string;
  user: string;
  seconds: number;
  language: string | null;
  context: string | null;
  /** How often it was asked for. */
  looks: number;
  isDiscarded: boolean;
}

/** Files that the cloud writes down in its own time, and what its users may have written down at all. */
export interface CloudFileJobs {
  readonly jobs: FileJob[];
  /** Whole files are refused at once. */
  refuses: boolean;
  /** What a job says of itself when it is asked; at first it is done at the second look, with a line each ten seconds. */
  answer: (job: FileJob) => { status: string; error?: string; segments?: StatusSegment[] };
}

interface StatusSegment {
  start_ms: number;
  end_ms: number;
  text: string;
}

const LINE_SECONDS = 10;

export function addTranscriptionJobRoutes(
  server: ServiceServer,
  accounts: CloudAccounts,
  transcription: Pick<CloudTranscription, 'takeAllowance'>,
): CloudFileJobs {
  const files: CloudFileJobs = {
    jobs: [],
    refuses: false,
    answer({ looks, seconds }) {
      if (looks < 2) return { status: 'processing' };
      const lines = Array.from({ length: Math.ceil(seconds / LINE_SECONDS) }, (_, index) => ({
        start_ms: index * LINE_SECONDS * 1000,
        end_ms: Math.min(seconds, (index + 1) * LINE_SECONDS) * 1000,
        text: `Line ${index + 1}.`,
      }));
      return { status: 'completed', segments: lines };
    },
  };
  const own = (user: string, id = '') => files.jobs.find((job) => job.id === id && job.user === user);
  const unknown = () => Response.json({ error: 'No such job' }, { status: 404 });

  server.on(
    'POST',
    '/ai/transcribe/async',
    accounts.asUser(async ({ email }, request) => {
      const sound = Buffer.from(await request.arrayBuffer());
      if (files.refuses) return Response.json({ error: 'Not now' }, { status: 503 });
      if (sound.toString('latin1', 0, 4) !== 'OggS')
        return Response.json({ error: 'No sound' }, { status: 415 });
      const query = new URL(request.url).searchParams;
      const seconds = opusSeconds(sound);
      if (!transcription.takeAllowance(seconds)) return Response.json({ error: 'quota' }, { status: 429 });
      const id = `job ${files.jobs.length + 1}`;
      const [language, context] = [query.get('language'), query.get('context')];
      files.jobs.push({ id, user: email, seconds, language, context, looks: 0, isDiscarded: false });
      return Response.json({ provider: 'soniox', id, model: 'stt-async-v6' });
    }),
  );
  server.on(
    'GET',
    '/ai/transcribe/async/:id',
    accounts.asUser(({ email }, request, { id }) => {
      const job = own(email, decodeURIComponent(id ?? ''));
      if (!job || job.isDiscarded) return unknown();
      job.looks++;
      const answer = files.answer(job);
      const query = new URL(request.url).searchParams;
      const from = Number(query.get('keep_start_ms') ?? 0);
      const to = Number(query.get('keep_end_ms') ?? Number.POSITIVE_INFINITY);
      const segments = answer.segments?.filter(({ start_ms, end_ms }) => start_ms < to && end_ms > from);
      return Response.json({ ...answer, ...(segments && { segments }) });
    }),
  );
  server.on(
    'DELETE',
    '/ai/transcribe/async/:id',
    accounts.asUser(({ email }, _request, { id }) => {
      const job = own(email, decodeURIComponent(id ?? ''));
      if (!job) return unknown();
      job.isDiscarded = true;
      return new Response(null, { status: 204 });
    }),
  );
  return files;
}

/** The last page says how many samples came before its end, at 48 kHz. */
function opusSeconds(sound: Buffer): number {
  const page = sound.lastIndexOf('OggS');
  return Number(sound.readBigInt64LE(page + 6)) / 48_000;
}
