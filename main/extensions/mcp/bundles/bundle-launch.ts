import { fileURLToPath } from 'node:url';
import { withBasicVariables } from '../connections/launch.ts';
import type { ProgramLaunch } from '../connections/program-transport.ts';
import type { BundleServer } from '../records.ts';
import type { McpStore } from '../store.ts';
import { mcpBundleDir, readSettingSecrets } from './bundle-files.ts';
import { missingRequiredUserConfig, readBundleManifest } from './manifest.ts';
import { expandMcpbArgs, expandMcpbEnv, type TemplateContext } from './templates.ts';

const launcher = fileURLToPath(new URL('../../../../workers/mcpb-launcher.ts', import.meta.url));

/** A bundle's server with all settings filled in. They are kept nowhere in this form, and no other user can see them. */
export async function resolveBundleLaunch(
  store: McpStore,
  server: BundleServer,
  folders: TemplateContext['folders'],
): Promise<ProgramLaunch> {
  const { id, name, stdio, bundle } = server;
  const bundleDir = mcpBundleDir(id);
  const { user_config: fields } = await readBundleManifest(bundleDir);
  const secrets = readSettingSecrets(store, id);
  const missing = missingRequiredUserConfig(fields, bundle.userConfig, Object.keys(secrets));
  if (missing.length > 0) {
    throw new Error(`MCP bundle "${name}" needs configuration before connecting: ${missing.join(', ')}`);
  }
  const context = { bundleDir, userConfig: { ...bundle.userConfig, ...secrets }, folders };
  const [entryPoint, ...args] = expandMcpbArgs(stdio.args, context);
  if (!entryPoint) throw new Error('MCP bundle launch config is missing the server entry script');
  return {
    kind: 'MCP bundle',
    command: process.execPath,
    args: ['--disable-warning=ExperimentalWarning', launcher],
    env: {
      ...withBasicVariables(expandMcpbEnv(bundle.env, context)),
      // Everybody on this computer can read the arguments of a process, but not its variables.
      ORVO_MCPB_LAUNCH: JSON.stringify({ entryPoint, args }),
    },
  };
}
