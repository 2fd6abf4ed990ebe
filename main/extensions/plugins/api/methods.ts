/*
 * Holds the table of methods that a plugin can call by name, and runs them. `invoke` looks the
 * name up, checks the permission, and only then has the parameters parsed and the work done, so
 * the classes for notes, texts, folders and files get typed input. One alias table is shared by
 * them, so a number means the same entity wherever it is used. Methods that change something await
 * the work before they tell an event, and a failed call therefore announces no change. What
 * belongs to one plugin, such as its grants, known texts and subscriptions, comes in with the
 * caller and isn't kept here.
 */
import * as v from 'valibot';
import type { DataStore } from '#main/database/store/data-store.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import type { EndShares } from '#main/notes/library/folder-notes.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import type { PluginPermission } from '#shared/plugins/manifest.ts';
import { listPluginModels, summarizeForPlugin, summaryParameters } from './ai.ts';
import { EntityAliases } from './entity-aliases.ts';
import { fileParameters, PluginFiles } from './files.ts';
import { folderParameters, PluginFolders } from './folders.ts';
import type { KnownTexts } from './known-texts.ts';
import { PluginNoteTexts, textParameters } from './note-texts.ts';
import { noteParameters, PluginNotes } from './notes.ts';
import { alias } from './parameters.ts';
import { PluginRecording, recordingParameters } from './recording.ts';
import { type PluginComponentSummary, toNoteSummary } from './records.ts';
import { readPluginSetting, readPluginSettings } from './settings.ts';
import { deleteStorageValue, getStorageValue, listStorage, setStorageValue } from './storage.ts';

/**
 * Kept as a value because the subscribe methods check names against it at run time. The type below
 * is taken from it, so a new event is added here only.
 */
export const HOST_EVENTS = [
  'noteCreated',
  'noteUpdated',
  'noteDeleted',
  'componentUpdated',
  'transcriptUpdated',
  'folderCreated',
  'folderUpdated',
  'folderDeleted',
  'recordingStatusChanged',
  'activeNoteChanged',
  'settingChanged',
] as const;
export type HostEvent = (typeof HOST_EVENTS)[number];

/** An open plugin, as its calls are judged by. */
export interface PluginCaller {
  /**
   * Also the key under which the plugin's storage is read and written.
   */
  readonly id: string;
  readonly granted: ReadonlySet<PluginPermission>;
  /**
   * Must be the same object for as long as the window is open. With a new one per call, a write
   * would no longer know which text the plugin had put there before.
   */
  readonly known: KnownTexts;
  /**
   * Changed in place by `events:subscribe` and `events:unsubscribe`, so subscriptions last only if
   * the same set is handed in again.
   */
  readonly subscriptions: Set<HostEvent>;
  /** Ends what it has running. */
  readonly closed: AbortSignal;
  /** The user is at work in its window. */
  isInUse(): boolean;
}

export interface ApiNeeds {
  /** The device's. */
  readonly store: DataStore;
  readonly endShares: EndShares;
  /** Tells the plugins of the running account. */
  readonly tell: (event: HostEvent, data: unknown) => void;
  /** The note that the main window shows in the running account. */
  readonly activeNoteId: () => string | null;
  /**
   * Takes the stored id, not the number that plugins use.
   */
  readonly selectNote: (noteId: string) => void;
}

/**
 * A method with its parameter type erased, so that methods with different schemas fit into one
 * table.
 */
interface Method {
  /** Null where the call itself finds out. */
  readonly permission: PluginPermission | null;
  /**
   * Gets the parameters as they came in; parsing them is part of the run.
   */
  readonly run: (params: unknown, caller: PluginCaller) => unknown;
}

/**
 * Ties a schema to the function that takes its output, so the compiler checks that both agree.
 * Parsing waits until the run, which is after the permission check: a caller without the
 * permission hears of that, and not of its bad parameters.
 */
function method<Schema extends v.GenericSchema>(
  permission: PluginPermission | null,
  schema: Schema,
  run: (params: v.InferOutput<Schema>, caller: PluginCaller) => unknown,
): Method {
  return { permission, run: (params, caller) => run(v.parse(schema, params), caller) };
}

/**
 * For methods without parameters: whatever is sent along passes and is ignored.
 */
const nothing = v.unknown();
/**
 * The same object answers many calls, so nobody may change it.
 */
const OK = { ok: true };

export function requirePermission(caller: PluginCaller, permission: PluginPermission): void {
  if (!caller.granted.has(permission)) throw new Error(`Plugin permission required: ${permission}`);
}

/** All that a plugin can ask for in one request and answer. Runs in the account of the plugin's window. */
export class PluginApi {
  readonly aliases: EntityAliases;
  readonly notes: PluginNotes;
  readonly recording: PluginRecording;
  readonly #needs: ApiNeeds;
  readonly #methods: ReadonlyMap<string, Method>;

  /**
   * The order counts: the functions that build the table read the needs, the aliases and the notes
   * at once, so these have to be set before.
   */
  constructor(needs: ApiNeeds) {
    this.#needs = needs;
    this.aliases = new EntityAliases(needs.store);
    this.notes = new PluginNotes(this.aliases, needs.endShares);
    this.recording = new PluginRecording(this.aliases);
    // A map finds only what was put in. In a plain object, a name such as `toString` would find an
    // inherited function. If two groups held the same name, the later one would win.
    this.#methods = new Map(
      Object.entries({
        ...this.#ownMethods(),
        ...this.#noteMethods(),
        ...this.#folderAndFileMethods(),
      }),
    );
  }

  /**
   * Being async, it turns an unknown name, a missing permission or a failed parse into a rejected
   * promise, so callers have one way of failing to handle.
   */
  async invoke(caller: PluginCaller, name: string, params: unknown): Promise<unknown> {
    const called = this.#methods.get(name);
    if (!called) throw new Error(`Unknown plugin method: ${name}`);
    if (called.permission) requirePermission(caller, called.permission);
    return called.run(params, caller);
  }

  /** The note on screen, as plugins hear of it; null when there is none. */
  async activeNote() {
    const id = this.#needs.activeNoteId();
    // Without an id the database isn't asked. An id whose note can't be found ends as null too.
    const note = id && (await DatabaseService.getInstance().lectureNotes.getLectureNoteById(id));
    if (!note) return null;
    const { folderId: _, ...summary } = await toNoteSummary(this.aliases, note);
    return summary;
  }

  /**
   * What isn't about editing notes, folders or files. Storage calls take the plugin's id from the
   * caller and not from the parameters, so a plugin can't name another's values. `ai:summarize`
   * reads the note with the caller's known texts and hands on the `closed` signal.
   */
  #ownMethods(): Record<string, Method> {
    const { store } = this.#needs;
    const key = v.object({ key: v.string() }, 'Invalid plugin storage key parameters');
    const entry = v.object({ key: v.string(), value: v.unknown() }, 'Invalid plugin storage set parameters');
    // The parameter is the bare name of the event, not an object around it.
    const event = v.picklist(HOST_EVENTS);
    return {
      'storage:get': method('storage', key, (given, { id }) => getStorageValue(store, id, given.key)),
      'storage:set': method('storage', entry, async (given, { id }) => {
        await setStorageValue(store, id, given.key, given.value);
        return OK;
      }),
      'storage:delete': method('storage', key, async (given, { id }) => {
        await deleteStorageValue(store, id, given.key);
        return OK;
      }),
      'storage:list': method('storage', nothing, (_, { id }) => listStorage(store, id)),
      'state:getActiveNoteSummary': method('appState:read', nothing, () => this.activeNote()),
      'events:subscribe': method('events:subscribe', event, (name, { subscriptions }) => {
        subscriptions.add(name);
        return OK;
      }),
      'events:unsubscribe': method(null, event, (name, { subscriptions }) => {
        // Needs no permission, and dropping an event that wasn't subscribed changes nothing.
        subscriptions.delete(name);
        return OK;
      }),
      'settings:get': method('settings:read', v.object({ key: v.string() }), (given) =>
        readPluginSetting(given.key),
      ),
      'settings:list': method('settings:read', nothing, readPluginSettings),
      'ai:models:list': method('ai:chat', nothing, listPluginModels),
      'ai:summarize': method(
        'ai:chat',
        summaryParameters,
        async ({ noteId, ...options }, { known, closed }) =>
          summarizeForPlugin(await this.notes.getContent({ noteId }, known), options, closed),
      ),
      'recording:start': method('recording:control', recordingParameters, (given) =>
        this.recording.start(given),
      ),
      'recording:stop': method('recording:control', nothing, () => this.recording.stop()),
      'recording:getStatus': method('recording:control', nothing, () => this.recording.status()),
    };
  }

  #noteMethods(): Record<string, Method> {
    const { notes } = this;
    // Holds the queue in which writes to one note wait for each other, so `setMemo`, `setSummary`
    // and `upsertComponent` have to share this one instance.
    const texts = new PluginNoteTexts(this.aliases, notes);
    const { tell } = this.#needs;
    // Takes the running work and not its result: if that fails, the await throws and no event is
    // told.
    const told = async (component: Promise<PluginComponentSummary>) => {
      const summary = await component;
      tell('componentUpdated', summary);
      return summary;
    };
    // The event carries the whole summary, while the answer to the plugin is cut down to the
    // component's number.
    const idOf = async (component: Promise<PluginComponentSummary>) => ({
      componentId: (await told(component)).id,
    });
    const read = 'notes:read';
    const write = 'notes:write';
    // Kept in a constant because `actions:invoke` runs the same method under another name.
    const create = method(write, noteParameters.create, async (given, caller) => {
      const note = await notes.create(given);
      // Who writes in the main window isn't taken away from there by what a plugin does in the background.
      if (caller.isInUse()) this.#needs.selectNote(note.id);
      return this.#announce(note);
    });
    const select = method('notes:select', noteParameters.one, async ({ noteId }) => {
      // `require` turns the number into the note and gives its stored id, which is what the main
      // window needs.
      this.#needs.selectNote((await notes.require(noteId)).id);
      return OK;
    });
    // The payload stays unchecked here, since its shape depends on the action. The method that is
    // called parses it with its own schema.
    const action = v.object({ action: v.picklist(['notes.select', 'notes.create']), payload: v.unknown() });
    return {
      'notes:create': create,
      'notes:select': select,
      /** The first plugins ask this way. */
      'actions:invoke': method(null, action, (given, caller) => {
        // The schema lets only two actions through, so whatever isn't the one is the other. A
        // third action would need its own case here.
        const called = given.action === 'notes.select' ? select : create;
        // `invoke` saw null for this method and checked nothing. Without this line a plugin with
        // no grants could create and select notes.
        if (called.permission) requirePermission(caller, called.permission);
        return called.run(given.payload, caller);
      }),
      'notes:list': method(read, noteParameters.list, (given) => notes.list(given)),
      'notes:getContent': method(read, noteParameters.one, (given, { known }) =>
        notes.getContent(given, known),
      ),
      'notes:update': method(write, noteParameters.update, async (given) => {
        const summary = await notes.update(given);
        tell('noteUpdated', summary);
        return summary;
      }),
      'notes:delete': method(write, noteParameters.one, async (given) => {
        await notes.delete(given);
        // Tells the number that the plugin sent, as there is no summary of a note that is gone.
        tell('noteDeleted', { noteId: given.noteId });
        return OK;
      }),
      'notes:getMemo': method(read, noteParameters.one, ({ noteId }, { known }) =>
        texts.getMemo(noteId, known),
      ),
      'notes:setMemo': method(write, textParameters.markdown, (given, { known }) =>
        idOf(texts.setMarkdown('memo', given, known)),
      ),
      'notes:setSummary': method(write, textParameters.markdown, (given, { known }) =>
        idOf(texts.setMarkdown('summary', given, known)),
      ),
      'notes:appendTranscriptLine': method(write, noteParameters.transcriptLine, async (given) => {
        // One line leads to two events: `componentUpdated` comes from `idOf`, and
        // `transcriptUpdated` follows once the line is in.
        const answer = await idOf(notes.appendTranscriptLine(given));
        tell('transcriptUpdated', { noteId: given.noteId });
        return answer;
      }),
      'notes:listComponents': method(read, noteParameters.one, ({ noteId }) => texts.list(noteId)),
      'notes:getComponent': method(read, textParameters.component, (given, { known }) =>
        texts.get(given, known),
      ),
      'notes:upsertComponent': method(write, textParameters.upsert, (given, { known }) =>
        told(texts.upsert(given, known)),
      ),
      'notes:deleteComponent': method(write, textParameters.component, async (given) => {
        await texts.delete(given);
        return OK;
      }),
    };
  }

  /**
   * Event and answer differ in shape: listeners get the summary, while the plugin that created the
   * note gets a row with names as in the database. Its `id` and `folder_id` are still taken from
   * the summary, so it sees numbers and not stored ids.
   */
  async #announce(note: LectureNote) {
    const summary = await toNoteSummary(this.aliases, note);
    this.#needs.tell('noteCreated', summary);
    const { title, lecture_date, status, created_at, updated_at } = note;
    return {
      id: summary.id,
      title,
      folder_id: summary.folderId,
      lecture_date,
      status,
      created_at,
      updated_at,
    };
  }

  #folderAndFileMethods(): Record<string, Method> {
    const { tell } = this.#needs;
    const folders = new PluginFolders(this.aliases, this.#needs.endShares);
    const files = new PluginFiles(this.aliases, new PluginNoteTexts(this.aliases, this.notes));
    // For work whose answer is also what the event should carry, as with a created or renamed
    // folder.
    const told = async <T>(event: HostEvent, work: Promise<T>) => {
      const answer = await work;
      tell(event, answer);
      return answer;
    };
    // For changes only: listing the folders goes by `notes:read`.
    const write = 'folders:write';
    return {
      'notes:listFolders': method('notes:read', nothing, () => folders.tree()),
      'folders:create': method(write, folderParameters.create, (given) =>
        told('folderCreated', folders.create(given)),
      ),
      'folders:rename': method(write, folderParameters.rename, (given) =>
        told('folderUpdated', folders.rename(given)),
      ),
      'folders:move': method(write, folderParameters.move, (given) =>
        told('folderUpdated', folders.move(given)),
      ),
      'folders:delete': method(write, folderParameters.one, async (given) => {
        await folders.delete(given);
        // The delete returns nothing that could be told, so the event is made from the number in
        // the request.
        tell('folderDeleted', { folderId: given.folderId });
        return OK;
      }),
      'files:attach': method('files:write', fileParameters.attach, (given, { id }) =>
        files.attach(id, given),
      ),
      'files:list': method('files:read', fileParameters.list, (given) => files.list(given)),
      'files:read': method('files:read', fileParameters.read, (given) => files.read(given)),
      'files:delete': method('files:write', v.object({ componentId: alias }), async (given) => {
        await files.delete(given);
        return OK;
      }),
    };
  }
}
