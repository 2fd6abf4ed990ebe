import { getPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import type { PipelineSessionOptions } from '#main/speech/pipeline/pipeline-sessions.ts';
import { NETWORK_CHECK_MS, NETWORK_PATIENCE_MS } from './constants.ts';

/**
 * Opens the speech engine's session for a file. Where a cloud writes, a network that is gone for a while is waited for,
 * and one that stays away ends the work. The result ends the watch.
 */
export function openFileSession(
  ownerId: string,
  options: Pick<PipelineSessionOptions, 'emitSegments'> = {},
): () => void {
  const pipeline = getPipelineService();
  pipeline.createSession(ownerId, { ...options, waitForNetwork: true, joinsTurns: true });
  const watch = setInterval(() => {
    const { networkWaitMs } = pipeline.getPipelineMetrics();
    if (networkWaitMs >= NETWORK_PATIENCE_MS) pipeline.stopWaitingForNetwork(ownerId);
  }, NETWORK_CHECK_MS);
  return () => clearInterval(watch);
}
