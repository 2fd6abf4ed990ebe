/**
 * Stands in for the cloud on this machine, for trying out what needs an account: `npm run cloud`, then start Orvo as it
 * says. Codes that it would mail are printed here.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { createProcess } from '#platform/desktop/linux/process.ts';
import { DEVELOPMENT_FOLDER } from '#shared/user-data-folders.ts';
import { makeMeeting } from '#tests/services/calendar.ts';
import { startCloud } from '#tests/services/cloud.ts';

/** Always the same, so that whoever signed in yesterday has the same accounts' notes today. */
const PORT = 4780;
/** Two programs, so that two people can work together. */
const PROFILES = ['cloud', 'cloud-2'];

const cloud = await startCloud(PORT);
// As long as a model would take.
cloud.study.beforeQuestion = () => sleep(2000);
const MINUTE = 60_000;
cloud.calendar.events.push(
  makeMeeting('Physics seminar', 3 * MINUTE),
  makeMeeting('Office hour', 90 * MINUTE),
  makeMeeting('Biology', 24 * 60 * MINUTE),
);
cloud.accounts.onMail = (email, code) => console.log(`Mail to ${email}: ${code}`);

for (const profile of PROFILES) {
  const folder = path.join(createProcess().paths.appData, DEVELOPMENT_FOLDER, profile);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileSync(path.join(folder, 'storage-services.json'), JSON.stringify(cloud.settings, null, 2));
}
console.log(
  `The cloud answers at ${cloud.url}. In another terminal, or in one for each of two people:\n\n` +
    `${PROFILES.map((profile) => `  ORVO_DEV_PROFILE=${profile} npm start\n`).join('')}\n` +
    `A connected calendar is let go of again at ${cloud.url}/google/permissions\n`,
);
