import { readFileSync } from 'node:fs';
import module from 'node:module';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { type RunnerTestFile, TestRunner } from 'vitest';

const renderer = path.resolve(import.meta.dirname, '../renderer');

/**
 * Lets Node load tests and all that they import, as it loads the core, with the compiled code that it keeps. Vitest's own
 * loader takes longer, and one process translates for all others. It is still there for what only it can do: components,
 * and other modules in place of the real ones.
 */
export default class NodeLoadsTests extends TestRunner {
  #isForNode = false;

  override onCollectStart(file: RunnerTestFile): void {
    super.onCollectStart(file);
    const { filepath } = file;
    this.#isForNode =
      !filepath.startsWith(renderer) && !/\bvi\.(mock|resetModules)\(/.test(readFileSync(filepath, 'utf8'));
  }

  override importFile(filepath: string, source: 'collect' | 'setup'): unknown {
    return this.#isForNode ? import(pathToFileURL(filepath).href) : super.importFile(filepath, source);
  }

  override onAfterRunFiles(): void {
    super.onAfterRunFiles();
    // Vitest kills the process, which would keep it at a proper end alone.
    module.flushCompileCache();
  }
}
