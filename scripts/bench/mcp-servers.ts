/*
 * Compares starts of the program with two profiles of equally many notes, one without MCP servers
 * and one with five. Both profiles are written to disk first and then started in turn within each
 * round, so that a slow spell of the machine falls on both. An untimed round goes first, and in it
 * the servers must be seen to start, or the whole benchmark fails.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { userDataOf } from '../../tests/program.ts';
import { joinCore } from '../core.ts';
import { end, watchFirstWindow } from '../first-window.ts';
import { makeLibrary } from '../library.ts';
import { processTree } from '../process-tree.ts';
import { type Benchmark, median, medianRatio } from './benchmark.ts';

const RUNS = 15;
const NOTES = 10_000;
const SERVERS = 5;
/**
 * Resolved against the working directory, so the benchmark has to be started from the root of the
 * repository.
 */
const server = path.resolve('node_modules/@modelcontextprotocol/server-everything/dist/index.js');
/** The check of the servers begins some seconds after the window stands. */
const CHECK_MS = 10_000;

/** What servers that run on this computer cost a start. */
export const measure: Benchmark = async ({ session, print }) => {
  await joinCore();
  const profiles = { none: 0, five: SERVERS };
  for (const [profile, count] of Object.entries(profiles)) {
    await makeLibrary(session, profile, NOTES);
    const now = new Date().toISOString();
    const servers = Array.from({ length: count }, (_, number) => ({
      id: `server-${number}`,
      name: `Server ${number}`,
      enabled: true,
      transport: 'stdio',
      stdio: { command: 'node', args: [server], env: [] },
      createdAt: now,
      updatedAt: now,
    }));
    const userData = userDataOf({ ...session.env, ORVO_DEV_PROFILE: profile });
    // The profile without servers gets this file too, with an empty list, so the two differ in
    // nothing but the entries. Writing doesn't create folders, which is why makeLibrary comes
    // first.
    writeFileSync(path.join(userData, 'storage-mcp.json'), JSON.stringify({ servers, secrets: {} }));
  }

  const { timeToTree, startOrvo, stop } = await watchFirstWindow(session);
  const times = { none: [] as number[], five: [] as number[] };
  // With <= there are 16 rounds; round 0 isn't recorded, which leaves 15 times for each profile.
  for (let run = 0; run <= RUNS; run++) {
    for (const profile of ['none', 'five'] as const) {
      const { time, child } = await timeToTree(startOrvo(profile));
      // By now the time has been taken, so waiting for the servers doesn't lengthen a measured
      // start.
      if (run === 0 && profile === 'five') await expectServers(child.pid as number);
      await end(child);
      // The first one fills the caches.
      if (run > 0) times[profile].push(time);
    }
  }
  stop();
  print({
    name: 'Start with tools of others',
    means: `From npm start until the notes are listed, with ${SERVERS} MCP servers on this computer`,
    value: median(times.five),
    unit: 'ms',
    beside: { what: 'without them', value: median(times.none) },
    times: medianRatio(times.five, times.none),
    atMostTimes: 1.1,
  });
};

/** Else the figure would say nothing. */
async function expectServers(pid: number): Promise<void> {
  // Counted as soon as the window stands, before the servers run: with 12 processes now, 17 are
  // needed for the check to pass.
  const before = processTree(pid).length;
  for (let waited = 0; waited < CHECK_MS; waited += 50) {
    if (processTree(pid).length >= before + SERVERS) return;
    await sleep(50);
  }
  throw new Error('The servers were not started');
}
