import type { Stop } from '#shared/emitter.ts';

/**
 * From now on an error that nobody caught is logged, and reported like others, instead of ending the program: a
 * recording may be running that has nothing to do with it. Before the first window it ends the start.
 */
export function surviveUncaughtErrors(): Stop {
  const onException = (error: unknown) => console.error('[Process] Uncaught error:', error);
  const onRejection = (reason: unknown) => console.error('[Process] Unhandled rejection:', reason);
  process.on('uncaughtException', onException);
  process.on('unhandledRejection', onRejection);
  return () => {
    process.off('uncaughtException', onException);
    process.off('unhandledRejection', onRejection);
  };
}
