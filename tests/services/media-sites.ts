import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { nodeProgram } from '../node-program.ts';
import type { ServiceServer } from './server.ts';

export interface SiteVideo {
  title: string;
  /** By language code. */
  captions?: Record<string, { name: string; isAuto?: boolean; events: object[] }>;
  /** A file with its sound. */
  sound?: string;
  isLive?: boolean;
}

export interface SiteReel {
  /** As the page's head has it. */
  title: string;
  film: string;
  /** When the page's own scripts bring the film's address. */
  appearsAfterMs?: number;
  isBehindLogin?: boolean;
}

/** A video site by the ids of its videos, a site with reels by their codes, and what yt-dlp's makers publish. */
export interface MediaSites {
  readonly videos: Record<string, SiteVideo>;
  readonly reels: Record<string, SiteReel>;
  readonly ytDlp: {
    /** The current release. */
    version: string;
    /** What arrives is another program than the published one. */
    isTampered: boolean;
    /** Its next runs complain of this, one after the other, and fail. */
    readonly complaints: string[];
    /** It falls silent in the middle of a download. */
    hangs: boolean;
    /** The versions that ran, without updates and questions for the version. */
    readonly runs: string[];
  };
}

type Step =
  { out: string } | { error: string } | { file: string; content: string } | { exit: number } | 'hang';

/**
 * A real program that does what the test's own process tells it, step by step. Like the real one it knows its version, and
 * puts the current release in its own place.
 */
const PROGRAM = `
const { readFileSync, writeFileSync } = process.getBuiltinModule('node:fs');
const args = process.argv.slice(2);
const run = async () => {
  if (args[0] === '--version') return console.log(VERSION);
  if (args[0] === '--update-to') {
    const reply = await fetch(SITE + '/yt-dlp/releases/latest/download/yt-dlp');
    writeFileSync(process.argv[1], Buffer.from(await reply.arrayBuffer()));
    return;
  }
  const reply = await fetch(SITE + '/yt-dlp/run', { method: 'POST', body: JSON.stringify({ args, version: VERSION }) });
  for (const step of await reply.json()) {
    if (step === 'hang') setInterval(() => {}, 1000);
    else if (step.out) process.stdout.write(step.out + '\\n');
    else if (step.error) process.stderr.write(step.error + '\\n');
    else if (step.file) writeFileSync(step.file, Buffer.from(step.content, 'base64'));
    else process.exitCode = step.exit;
  }
};
run();
`;

export function addMediaSiteRoutes(server: ServiceServer): MediaSites {
  const sites: MediaSites = {
    videos: {},
    reels: {},
    ytDlp: { version: '2026.01.01', isTampered: false, complaints: [], hangs: false, runs: [] },
  };
  const { videos, reels, ytDlp } = sites;

  const release = () => nodeProgram(`const VERSION = '${ytDlp.version}', SITE = '${server.url}';${PROGRAM}`);
  server.on('GET', '/yt-dlp/releases/latest/download/:name', (_request, { name }) => {
    if (name !== 'SHA2-256SUMS') return new Response(release() + (ytDlp.isTampered ? '// and more' : ''));
    const sum = createHash('sha256').update(release()).digest('hex');
    const names = ['yt-dlp', 'yt-dlp.exe', 'yt-dlp_linux', 'yt-dlp_linux_aarch64', 'yt-dlp_macos'];
    return new Response(names.map((one) => `${sum}  ${one}\n`).join(''));
  });
  server.on('POST', '/yt-dlp/run', async (request) => {
    const { args, version } = (await request.json()) as { args: string[]; version: string };
    ytDlp.runs.push(version);
    const complaint = ytDlp.complaints.shift();
    if (complaint) return Response.json([{ error: complaint }, { exit: 1 }] satisfies Step[]);
    return Response.json(stepsOf(args, videos, ytDlp.hangs));
  });

  server.on('GET', '/youtube/watch', (request) => {
    const video = videos[new URL(request.url).searchParams.get('v') ?? ''];
    const captionTracks = Object.entries(video?.captions ?? {}).map(([languageCode, { name, isAuto }]) => ({
      languageCode,
      name: { simpleText: name },
      ...(isAuto && { kind: 'asr' }),
    }));
    const player = {
      videoDetails: { title: video?.title },
      captions: { playerCaptionsTracklistRenderer: { captionTracks } },
    };
    const script = `var ytInitialPlayerResponse = ${JSON.stringify(player)};var other = {};`;
    return new Response(`<!doctype html><script>${script}</script>`, { headers: HTML });
  });

  server.on('GET', '/instagram/reel/:code/', (_request, { code = '' }) => {
    const reel = reels[code];
    if (!reel || reel.isBehindLogin) return new Response('<input name="username">', { headers: HTML });
    const data = {
      require: [{ items: [{ video_versions: [{ url: `${server.url}/instagram/${code}.mp4` }] }] }],
    };
    const script = `setTimeout(() => {
      const data = document.createElement('script');
      data.type = 'application/json';
      data.textContent = ${JSON.stringify(JSON.stringify(data))};
      document.body.append(data);
    }, ${reel.appearsAfterMs ?? 0})`;
    const title = reel.title.replaceAll('"', '&quot;');
    return new Response(
      `<!doctype html><meta property="og:title" content="${title}"><body><script>${script}</script>`,
      { headers: HTML },
    );
  });
  server.on('GET', '/instagram/:code.mp4', (_request, { code = '' }) =>
    reels[code] ? new Response(readFileSync(reels[code].film)) : new Response('Gone', { status: 410 }),
  );
  return sites;
}

const HTML = { 'content-type': 'text/html; charset=utf-8' };

/** What the real program does with these arguments, as far as Orvo gives them. */
function stepsOf(args: string[], videos: MediaSites['videos'], hangs: boolean): Step[] {
  const given = (option: string) => args[args.indexOf(option) + 1] ?? '';
  const id = new URL(args.at(-1) ?? '').searchParams.get('v') ?? '';
  const video = videos[id];
  if (!video) return [{ error: 'ERROR: Video unavailable' }, { exit: 1 }];
  const fileOf = (extension: string) => given('-o').replace('%(id)s', id).replace('%(ext)s', extension);

  if (args.includes('--skip-download')) {
    const language = given('--sub-langs');
    const track = video.captions?.[language];
    if (!track || args.includes('--write-auto-subs') !== Boolean(track.isAuto)) {
      return [{ error: 'WARNING: There are no subtitles for the requested languages' }];
    }
    const content = Buffer.from(JSON.stringify({ events: track.events })).toString('base64');
    return [{ file: fileOf(`${language}.json3`), content }];
  }

  if (video.isLive && given('--match-filters') === '!is_live') return [];
  const progress = (percent: string) => ({
    out: given('--progress-template')
      .replace(/^download:/, '')
      .replace('%(progress._percent_str)s', percent),
  });
  const begun = [{ out: given('--print').replace('%(title)s', video.title) }, progress('  41.6%')];
  if (hangs) return [...begun, 'hang'];
  const content = readFileSync(video.sound ?? '').toString('base64');
  return [...begun, progress('100.0%'), { file: fileOf('m4a'), content }];
}
