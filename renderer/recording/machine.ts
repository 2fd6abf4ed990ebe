import { bootstrap } from '#bridge/client/window.ts';

const isMac = bootstrap.platform === 'darwin';

/** What this computer can do for speech recognition. */
export const machine = {
  /** No speech model runs on it. */
  isCloudTranscriptionOnly: isMac && bootstrap.arch === 'x64',
  /** It has a backend that takes less energy. */
  supportsCoreML: isMac && /Apple M[2-9]/i.test(bootstrap.processor),
};
