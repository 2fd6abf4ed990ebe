/**
 * Runs the server of an MCP bundle in its own process, as `node server.js …` would. The server gets this process's input and
 * output, and takes its arguments from `ORVO_MCPB_LAUNCH`.
 */
import { pathToFileURL } from 'node:url';

const launch = process.env.ORVO_MCPB_LAUNCH;
delete process.env.ORVO_MCPB_LAUNCH;

if (launch === undefined) {
  console.error('[MCPB] Missing ORVO_MCPB_LAUNCH environment variable');
  process.exit(1);
}
const { entryPoint, args }: { entryPoint: string; args: string[] } = JSON.parse(launch);
process.argv = [process.argv0, entryPoint, ...args];
try {
  await import(pathToFileURL(entryPoint).href);
} catch (error) {
  console.error('[MCPB] Failed to load server entry point:', error);
  process.exit(1);
}
