// biome-ignore-all lint/suspicious/noTemplateCurlyInString: so bundles name what is to be filled in
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { packExtension } from '@anthropic-ai/mcpb/cli';
import { rolldown } from 'rolldown';

/**
 * Resolved from this folder, so the working directory of the test run does not matter.
 */
const server = path.resolve(
  import.meta.dirname,
  '../../node_modules/@modelcontextprotocol/server-filesystem/dist/index.js',
);

/** The real server of files as a bundle, as its users get it: they choose the folders that it may read. */
export async function packFilesBundle(folder: string, changes: object = {}): Promise<string> {
  // Only this subfolder is packed. The finished bundle lands beside it and so cannot end up inside
  // itself.
  const content = path.join(folder, 'files-bundle');
  mkdirSync(content, { recursive: true });
  const build = await rolldown({ input: server, platform: 'node', logLevel: 'silent' });
  // Dependencies are pulled into one file, since the bundle carries no `node_modules` and the
  // manifest starts only `server.mjs`.
  await build.write({ file: path.join(content, 'server.mjs'), format: 'esm', codeSplitting: false });
  await build.close();
  // `changes` comes last and replaces whole top-level fields: passing `user_config: {}` removes
  // `folders` altogether.
  const manifest = {
    manifest_version: '0.3',
    name: 'files',
    display_name: 'My files',
    version: '1.2.0',
    description: 'Reads folders of this computer',
    author: { name: 'Ann' },
    server: {
      type: 'node',
      entry_point: 'server.mjs',
      mcp_config: { command: 'node', args: ['${__dirname}/server.mjs', '${user_config.folders}'] },
    },
    user_config: {
      folders: {
        type: 'directory',
        title: 'Folders',
        description: 'Those that it may read',
        multiple: true,
        required: true,
      },
    },
    ...changes,
  };
  writeFileSync(path.join(content, 'manifest.json'), JSON.stringify(manifest));
  const file = path.join(folder, 'files.mcpb');
  // A false result would otherwise go unnoticed, and the caller would get the path of a bundle
  // that was not made.
  if (!(await packExtension({ extensionPath: content, outputPath: file, silent: true }))) {
    throw new Error('The bundle could not be packed');
  }
  return file;
}
