/*
 * Keeps each model of the catalogue in a folder of its own below the models directory, and tells
 * from the files there whether it is installed. Questions first wait until the models that came
 * with the program are linked into those folders, where they count as legacy files. A download
 * goes into a neighbouring folder, is checked there, and only then takes its place; events tell of
 * its start, progress and end. The catalogue, the linking and the running downloads are held as
 * promises, so that callers at the same time share the work. Damaged files are put aside, after
 * which the model counts as missing or an earlier form takes over.
 */
import { access, mkdir, readdir, readlink, rename, rm, stat, symlink, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type {
  ModelCatalogue,
  ModelDownloadEvent,
  ModelInfo,
  ModelsEvents,
  RunningDownload,
} from '#bridge/contract/speech.ts';
import { flushFolder } from '#main/foundation/files/replace-file.ts';
import { Emitter } from '#shared/emitter.ts';
import { getCurrentPlatform, isPlatformMatch, pathInside, readCatalogue } from './catalogue.ts';
import { ModelDownloadError } from './download-error.ts';
import { downloadFileWithProgress, type TransferProgress } from './download-file.ts';
import {
  checkedFile,
  DAMAGED,
  type DownloadedFiles,
  findDamagedFile,
  putAside,
  rememberFiles,
} from './downloaded-files.ts';
import { fetchHuggingFaceTree, hubFileAddress, sizeOf } from './hub.ts';

/** The file of a model that comes as a single one. */
const SINGLE_FILE = 'model.onnx';
/** Ends the name of the folder that a model is downloaded into. */
const UNFINISHED = '.download';
/**
 * Catalogue types that count for speech: a whole model, or an encoder and a decoder that only
 * serve together.
 */
const SPEECH_TYPES = ['stt', 'stt-encoder', 'stt-decoder'];

export interface ModelManagerOptions {
  modelsDirectory: string;
  /** Of the program: its catalogue, and the models that it brings itself. */
  resourcesDirectory: string;
}

/** The models on this machine: what there is, what is installed, and how it gets here. */
export class ModelManager {
  static #instance: ModelManager | null = null;

  readonly events = new Emitter<ModelsEvents>();
  readonly #directory: string;
  readonly #resources: string;
  /**
   * The promise and not its result, so that calls during the first read don't start a second one.
   */
  #catalogue: Promise<ModelCatalogue> | null = null;
  /**
   * Null until the first question, after a failure, and when `replaceDamaged` wants the links made
   * anew.
   */
  #linking: Promise<void> | null = null;
  /**
   * By model id, from the call until the download has ended either way.
   */
  readonly #downloads = new Map<string, Promise<string>>();
  /** Percent, of the downloads that run. */
  readonly #progress = new Map<string, number>();
  #damagedNotice: ModelDownloadEvent | null = null;

  /** Makes the one of the process, when the room opens. */
  static open(options: ModelManagerOptions): ModelManager {
    // Opening again replaces the instance; whoever holds the earlier manager keeps it, with its
    // own downloads and listeners.
    ModelManager.#instance = new ModelManager(options);
    return ModelManager.#instance;
  }

  static getInstance(): ModelManager {
    if (!ModelManager.#instance) throw new Error('The models have no folder yet');
    return ModelManager.#instance;
  }

  constructor({ modelsDirectory, resourcesDirectory }: ModelManagerOptions) {
    this.#directory = modelsDirectory;
    this.#resources = resourcesDirectory;
  }

  getModelsDirectory(): string {
    return this.#directory;
  }

  /** The models that came with the program. */
  getOwnModelsDirectory(): string {
    return path.join(this.#resources, 'models');
  }

  async initializeModelsDir(): Promise<void> {
    try {
      await mkdir(this.#directory, { recursive: true });
    } catch (error) {
      console.error('Failed to initialize models directory:', error);
      throw error;
    }
  }

  getCurrentPlatform(): string {
    return getCurrentPlatform();
  }

  isPlatformMatch(model: ModelInfo): boolean {
    return isPlatformMatch(model);
  }

  /** What this version of the program knows. */
  fetchModelMetadata(): Promise<ModelCatalogue> {
    // A failed read reaches everyone who waits for it, but is then forgotten, so the next call
    // reads again. The comparison keeps a late failure from throwing out a newer read.
    const reading = this.#catalogue ?? readCatalogue(path.join(this.#resources, 'models.json'));
    this.#catalogue = reading;
    reading.catch(() => {
      if (this.#catalogue === reading) this.#catalogue = null;
    });
    return reading;
  }

  async getModelInfoById(modelId: string): Promise<ModelInfo | undefined> {
    const { models } = await this.fetchModelMetadata();
    return models.find(({ id }) => id === modelId);
  }

  // ── What is installed ────────────────────────────────────────────────────────────────────────────────────

  async isModelInstalled(model: ModelInfo | string): Promise<boolean> {
    // A model given as an entry is taken at its word; an id is looked up, and an unknown one
    // counts as not installed.
    const entry = typeof model === 'string' ? await this.getModelInfoById(model) : model;
    if (!entry) return false;
    // Has to come before the look at the files, since a legacy file may only exist once it is
    // linked.
    await this.#linkOwnModels();
    // Without a list, the one name that `#downloadSingleFile` gives its file is expected.
    const required = entry.requiredFiles?.length ? entry.requiredFiles : [SINGLE_FILE];
    // One of the two sets has to be complete; a few files of each don't make a model.
    return (await this.#hasFiles(entry, required)) || this.#hasLegacyFiles(entry);
  }

  /** Not when only an earlier form of it serves, as the program's own speech model does for the large one. */
  async isPresentFormInstalled(modelId: string): Promise<boolean> {
    const model = await this.getModelInfoById(modelId);
    if (!model || !(await this.isModelInstalled(model))) return false;
    return !(await this.needsMigration(model));
  }

  async #hasFiles(model: ModelInfo, files: readonly string[]): Promise<boolean> {
    const folder = this.#folderOf(model);
    const found = await Promise.all(files.map((file) => exists(pathInside(folder, file))));
    // An empty list gives true. That is why `#hasLegacyFiles` and `getActiveModelFiles` ask for
    // the length first, and why `needsMigration` finds nothing to do for a model without required
    // files.
    return found.every(Boolean);
  }

  #hasLegacyFiles(model: ModelInfo): Promise<boolean> {
    const { legacyFiles = [] } = model;
    return legacyFiles.length > 0 ? this.#hasFiles(model, legacyFiles) : Promise.resolve(false);
  }

  #folderOf({ downloadPath, id }: Pick<ModelInfo, 'downloadPath' | 'id'>): string {
    // A catalogue path that leads out of the models directory makes this throw, so no caller gets
    // a folder elsewhere to write to or delete from.
    return pathInside(this.#directory, downloadPath ?? id);
  }

  /**
   * The program's own speech model counts as an earlier form of the one that can be downloaded: recordings are
   * written down from the first start on.
   */
  #linkOwnModels(): Promise<void> {
    // Runs once and is then remembered. A failure is logged and not passed on: the questions that
    // wait for it go on with what is on the disk, and the next one tries the linking again.
    this.#linking ??= (async () => {
      const { models } = await this.fetchModelMetadata();
      for (const model of models) {
        const { legacyFiles = [], requiredFiles = [] } = model;
        if (legacyFiles.length === 0 || (await this.#hasFiles(model, requiredFiles))) continue;
        for (const file of legacyFiles) await this.#link(model, file);
      }
    })().catch((error) => {
      this.#linking = null;
      console.error('[ModelManager] The models of the program can’t be used:', error);
    });
    return this.#linking;
  }

  async #link(model: ModelInfo, file: string): Promise<void> {
    // The same relative name serves on both sides: models/own.onnx of the program appears as
    // own.onnx in the model's folder. A file that the program doesn't bring is passed over.
    const own = path.join(this.getOwnModelsDirectory(), file);
    if (await exists(own)) await linkFile(own, pathInside(this.#folderOf(model), file));
  }

  async areRequiredModelsInstalled(): Promise<boolean> {
    try {
      const { models } = await this.fetchModelMetadata();
      // One installed model of each type is enough. A type with nothing for this platform is
      // logged and doesn't count as missing.
      for (const type of new Set(models.map((model) => model.type))) {
        const fitting = models.filter((model) => model.type === type && isPlatformMatch(model));
        if (fitting.length === 0) {
          console.log(`No models available for type ${type} on current platform`);
        } else if (!(await this.#isOneInstalled(fitting))) {
          const ids = fitting.map(({ id }) => id).join(', ');
          console.log(`No installed model found for type ${type}. Available models: ${ids}`);
          return false;
        }
      }
      return true;
    } catch (error) {
      console.error('Failed to check required models:', error);
      return false;
    }
  }

  async #isOneInstalled(models: readonly ModelInfo[]): Promise<boolean> {
    for (const model of models) if (await this.isModelInstalled(model)) return true;
    return false;
  }

  async areSttModelsInstalled(): Promise<boolean> {
    try {
      // Read before the platform is asked, so a catalogue that can't be read gives false even
      // where the answer would be true.
      const { models } = await this.fetchModelMetadata();
      // Nothing is written down on these machines.
      if (getCurrentPlatform() === 'darwin-x64') return true;
      const fitting = models.filter((model) => SPEECH_TYPES.includes(model.type) && isPlatformMatch(model));
      // Takes the first fitting entry of a type and looks at no other, so the order in the
      // catalogue decides.
      const first = (wanted: string) => fitting.find(({ type }) => type === wanted);
      const [encoder, decoder, whole] = [first('stt-encoder'), first('stt-decoder'), first('stt')];
      // The pair goes first; with either half missing, a whole model can still give a yes.
      if (
        encoder &&
        decoder &&
        (await this.isModelInstalled(encoder)) &&
        (await this.isModelInstalled(decoder))
      ) {
        return true;
      }
      return whole !== undefined && (await this.isModelInstalled(whole));
    } catch (error) {
      console.error('Failed to check STT models:', error);
      return false;
    }
  }

  async getModelPath(modelId: string): Promise<string> {
    const model = await this.getModelInfoById(modelId);
    // An earlier form is enough here, so the folder may hold only the legacy files;
    // `getActiveModelFiles` tells which.
    if (!model || !(await this.isModelInstalled(model))) throw new Error(`Model ${modelId} is not installed`);
    return this.#folderOf(model);
  }

  /** The files that are there: those of today's form, else those of an earlier one. */
  async getActiveModelFiles(model: ModelInfo): Promise<string[]> {
    const { requiredFiles = [], legacyFiles = [] } = model;
    await this.#linkOwnModels();
    // Names are relative to the model's folder and come from one form only. With decoder.onnx lost
    // and own.onnx linked, the answer is ['own.onnx']; with neither form whole, it is an empty
    // list.
    if (requiredFiles.length > 0 && (await this.#hasFiles(model, requiredFiles))) return requiredFiles;
    return (await this.#hasLegacyFiles(model)) ? legacyFiles : [];
  }

  // ── What was damaged ─────────────────────────────────────────────────────────────────────────────────────

  /**
   * Has the program's own model serve in place of one with this damaged file. Answers false where it did already; the
   * user is told otherwise, since it hears less well.
   */
  async replaceDamaged(file: string): Promise<boolean> {
    // A link means that the program's own model is already in use, so there is nothing left to
    // fall back on. `readlink` fails for an ordinary file, which gives null here. The separator
    // keeps a neighbour such as models-old from passing for models.
    if (!file.startsWith(this.#directory + path.sep) || (await readlink(file).catch(() => null)))
      return false;
    // The order matters: the file has to be gone before the linking runs again, or the model would
    // still look complete and get no link.
    await putAside(file);
    this.#linking = null;
    // This call does the new linking. It lists the model because the file put aside shows that the
    // large model was once there.
    for (const model of await this.getPendingMigrations()) {
      if (!file.startsWith(this.#folderOf(model) + path.sep)) continue;
      this.#damagedNotice = { modelId: model.id, modelName: model.name };
      this.events.emit('damaged', this.#damagedNotice);
    }
    return true;
  }

  /** Kept for a window that opens later, until one has taken it. */
  takeDamagedNotice(): ModelDownloadEvent | null {
    // Handed out once: the first to ask gets it, the next gets null. A newer notice replaces one
    // that wasn't taken.
    const notice = this.#damagedNotice;
    this.#damagedNotice = null;
    return notice;
  }

  /** For a model that fails: when a file isn't what was downloaded, the model no longer counts as installed. */
  async removeIfDamaged(modelId: string): Promise<boolean> {
    const model = await this.getModelInfoById(modelId);
    // Without an entry in the catalogue, or without a file that differs from its record, nothing
    // is touched.
    const file = model && (await findDamagedFile(this.#folderOf(model)));
    if (!file) return false;
    await putAside(file);
    this.events.emit('damaged', { modelId, modelName: model.name });
    return true;
  }

  // ── Downloads ────────────────────────────────────────────────────────────────────────────────────────────

  /** Answers the model's folder; who asks twice gets the same download. */
  downloadModel(model: Pick<ModelInfo, 'id'>): Promise<string> {
    // Nothing is awaited between this look and the entry below, so two calls can't both begin.
    // Only the id is used; paths and addresses come from the catalogue.
    const running = this.#downloads.get(model.id);
    if (running) return running;
    // Frees the id after a failure too, so that the download can be tried again.
    const download = this.#download(model.id).finally(() => {
      this.#downloads.delete(model.id);
      this.#progress.delete(model.id);
    });
    this.#downloads.set(model.id, download);
    return download;
  }

  getRunningDownloads(): RunningDownload[] {
    // A download that has told nothing yet, for instance while the hub's list is being fetched,
    // stands at 0.
    return [...this.#downloads.keys()].map((modelId) => ({
      modelId,
      progress: this.#progress.get(modelId) ?? 0,
    }));
  }

  /** Whoever quits in the middle of a download leaves gigabytes behind. */
  async removeLeftDownloads(): Promise<void> {
    for (const name of await readdir(this.#directory).catch(() => [])) {
      // The running downloads are looked at again for each name, since one can start while an
      // earlier folder is being deleted.
      if (!name.endsWith(UNFINISHED) || this.#downloads.size > 0) continue;
      await rm(path.join(this.#directory, name), { recursive: true, force: true }).catch((error) =>
        console.warn('An unfinished download stays on the disk:', error),
      );
    }
  }

  async #download(modelId: string): Promise<string> {
    const model = await this.getModelInfoById(modelId);
    // Thrown ahead of the first event, so an unknown id leaves listeners with neither a start nor
    // a failure.
    if (!model) throw new ModelDownloadError('DOWNLOAD_FAILED', `No model is called ${modelId}`);
    const { name: modelName } = model;
    this.events.emit('downloadStarted', { modelId, modelName });
    try {
      // Stands inside the `try`, so that a path out of the models directory is told as a failed
      // download.
      const folder = this.#folderOf(model);
      await mkdir(folder, { recursive: true });
      // It takes as much of the disk as what comes now.
      for (const name of await readdir(folder, { recursive: true })) {
        if (name.endsWith(DAMAGED)) await rm(path.join(folder, name), { force: true });
      }
      if (model.repository?.type === 'huggingface') await this.#downloadRepository(model, folder);
      else await this.#downloadSingleFile(model, folder);
      // Comes after the files, because `#downloadSingleFile` replaces the whole folder and would
      // take an earlier version.txt with it.
      await writeFile(path.join(folder, 'version.txt'), model.version);
      this.events.emit('downloadCompleted', { modelId, modelName, path: folder });
      console.log(`Model downloaded and installed: ${modelName}`);
      return folder;
    } catch (thrown) {
      const error = ModelDownloadError.fromUnknown(thrown);
      this.events.emit('downloadFailed', { modelId, modelName, error: error.code });
      const log = error.isReported ? console.error : console.debug;
      log(`Failed to download model ${modelName}: ${error.code}`, error.message);
      // The event is for listeners; whoever awaits `downloadModel` learns of the failure by this.
      throw error;
    }
  }

  async #downloadSingleFile(model: ModelInfo, folder: string): Promise<void> {
    const { url, size } = model;
    console.log(`URL: ${url}`);
    await withTemporaryFolder(folder, async (temporary) => {
      const file = path.join(temporary, SINGLE_FILE);
      const onProgress = ({ ratio, received, total }: TransferProgress) =>
        this.#tellProgress(model, ratio, received, total);
      await downloadFileWithProgress(url, file, { expectedSize: size, onProgress });
      // The record is written beside the file while both are in the temporary folder, so they
      // arrive together.
      await rememberFiles(temporary, await checkedFile(model, SINGLE_FILE, file));
      // `rename` can't put a folder in the place of one that has files in it, so the old one goes
      // first, with all it holds.
      await rm(folder, { recursive: true, force: true });
      await rename(temporary, folder);
    });
  }

  async #downloadRepository(model: ModelInfo, folder: string): Promise<void> {
    const { repoId = '', revision = 'main' } = model.repository ?? {};
    const { requiredFiles = [] } = model;
    console.log(`Fetching Hugging Face repository ${repoId} (${revision})`);
    await withTemporaryFolder(folder, async (temporary) => {
      // An empty list of required files means every file of the repository; folders in the hub's
      // list are dropped.
      const files = (await fetchHuggingFaceTree(repoId, revision)).filter(
        ({ type, path: name }) =>
          type === 'file' && (requiredFiles.length === 0 || requiredFiles.includes(name)),
      );
      if (files.length === 0) {
        throw new ModelDownloadError('DOWNLOAD_FAILED', 'No files found in the Hugging Face repository.');
      }
      const totalBytes = files.reduce((total, file) => total + sizeOf(file), 0);
      let bytes = 0;
      const known: DownloadedFiles = {};
      for (const [index, listed] of files.entries()) {
        // Goes by bytes where the hub gives sizes: with two files of 7 bytes, 3 bytes into the
        // second make (7 + 3) / 14. Without sizes each file weighs the same, so half of the second
        // of two makes (1 + 0.5) / 2, or 75 percent.
        const tell = (ratio: number, received: number) =>
          totalBytes > 0
            ? this.#tellProgress(model, (bytes + received) / totalBytes, bytes + received, totalBytes)
            : this.#tellProgress(model, (index + ratio) / files.length, index + ratio, files.length);
        const file = pathInside(temporary, listed.path);
        await mkdir(path.dirname(file), { recursive: true });
        await downloadFileWithProgress(hubFileAddress(repoId, revision, listed.path), file, {
          expectedSize: sizeOf(listed),
          onProgress: ({ ratio, received }) => tell(ratio, received),
        });
        // Throws when the content doesn't fit its digest, which ends the download before anything
        // has been moved.
        Object.assign(known, await checkedFile(model, listed.path, file, listed.lfs?.oid));
        const size = sizeOf(listed) || (await stat(file)).size;
        // Has to come before `bytes` grows, or the finished file would count twice.
        tell(1, size);
        bytes += size;
      }
      // Only whole and unharmed models get this far.
      for (const { path: name } of files) {
        // Files are moved one by one and the folder stays, so legacy files live on until
        // `executeMigration` deletes them.
        const place = pathInside(folder, name);
        await mkdir(path.dirname(place), { recursive: true });
        await rename(pathInside(temporary, name), place);
      }
      await rememberFiles(folder, known);
      flushFolder(folder);
    });
  }

  #tellProgress({ id, name }: ModelInfo, ratio: number, downloaded: number, total: number): void {
    // Percent with two decimals: 10 of 14 bytes give 71.43. The limit holds when a file without a
    // listed size pushes the sum over the total.
    const progress = Math.min(100, Math.round(ratio * 10_000) / 100);
    // Set before the event, so a listener that asks for the running downloads finds the same
    // number.
    this.#progress.set(id, progress);
    this.events.emit('downloadProgress', { modelId: id, modelName: name, progress, downloaded, total });
  }

  // ── Earlier forms ────────────────────────────────────────────────────────────────────────────────────────

  async needsMigration(model: ModelInfo): Promise<boolean> {
    const { legacyFiles = [], requiredFiles = [] } = model;
    if (legacyFiles.length === 0) return false;
    await this.#linkOwnModels();
    // True only while the required files are incomplete and the legacy ones are all there.
    return !(await this.#hasFiles(model, requiredFiles)) && this.#hasLegacyFiles(model);
  }

  async getPendingMigrations(): Promise<ModelInfo[]> {
    const { models } = await this.fetchModelMetadata();
    const pending: ModelInfo[] = [];
    for (const model of models) {
      if (!isPlatformMatch(model) || !(await this.needsMigration(model))) continue;
      if (!(await this.#isOwnModelMeant(model))) pending.push(model);
    }
    return pending;
  }

  /** Whoever never had the large speech model isn't told that theirs is old; one that was damaged is missed. */
  async #isOwnModelMeant(model: ModelInfo): Promise<boolean> {
    const { legacyFiles = [], requiredFiles = [] } = model;
    const folder = this.#folderOf(model);
    const own = this.getOwnModelsDirectory() + path.sep;
    for (const file of legacyFiles) {
      // An ordinary file has no target and gives null: it is an older download of the user's, and
      // that one is worth a migration.
      const target = await readlink(pathInside(folder, file)).catch(() => null);
      if (!target?.startsWith(own)) return false;
    }
    // A required file that was put aside proves that the large model was here, so the model is
    // pending although its legacy files are only links.
    const damaged = await Promise.all(
      requiredFiles.map((file) => exists(pathInside(folder, file) + DAMAGED)),
    );
    return !damaged.includes(true);
  }

  async executeMigration({ id }: Pick<ModelInfo, 'id'>): Promise<void> {
    // If this fails, the legacy files stay and go on serving.
    await this.downloadModel({ id });
    const model = await this.getModelInfoById(id);
    if (!model?.downloadPath) return;
    for (const file of model.legacyFiles ?? []) {
      try {
        // For a link this removes the link alone. A missing file ends up in the warning below, and
        // the migration still counts as done.
        await rm(pathInside(this.#folderOf(model), file));
        console.log(`Deleted legacy file: ${file}`);
      } catch (error) {
        console.warn(`Failed to delete legacy file ${file}:`, error);
      }
    }
  }
}

/**
 * Follows links, so one whose target is gone counts as missing.
 */
const exists = (file: string) =>
  access(file).then(
    () => true,
    () => false,
  );

/** Makes `place` lead to `target`, unless a file of its own is there. Links grow old when the program moves. */
export async function linkFile(target: string, place: string): Promise<void> {
  // Null stands for an ordinary file as well as for nothing at all; `exists` then tells the two
  // apart. A file of the user's is left alone.
  const linked = await readlink(place).catch(() => null);
  if (linked === target || (linked === null && (await exists(place)))) return;
  await mkdir(path.dirname(place), { recursive: true });
  // `symlink` fails where something already stands, so a link to an old target has to go first.
  await rm(place, { force: true });
  await symlink(target, place);
}

async function withTemporaryFolder(
  folder: string,
  work: (temporary: string) => Promise<void>,
): Promise<void> {
  // Beside the final folder, so that moving the result is a mere renaming.
  const temporary = `${folder}${UNFINISHED}`;
  // Remains of an interrupted run are thrown away, so `work` begins with an empty folder.
  await rm(temporary, { recursive: true, force: true });
  await mkdir(temporary, { recursive: true });
  try {
    await work(temporary);
  } finally {
    // A failure to clean up is swallowed, as it would otherwise hide the error of `work`.
    await rm(temporary, { recursive: true, force: true }).catch(() => {});
  }
}
