/*
 * Connects windows with the settings store in both directions. Requests come in as 'storage'
 * operations, which refuse or leave out core-only namespaces; changes go out as broadcasts. The
 * returned function ends the broadcasts but leaves the operations registered.
 */
import type { Operations } from '#bridge/contract/contract.ts';
import type { Caller } from '#bridge/server/caller.ts';
import { safeBroadcast } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';

/** Lets windows read and write settings, but for what only the core may know. */
export function setupStorageHandlers(): () => void {
  /** The store's own operation, refused where windows have no business. */
  function open<O extends Exclude<keyof Operations['storage'], 'getNamespaces'>>(operation: O) {
    return (_caller: Caller, ...args: [namespace: string, ...unknown[]]) => {
      const [namespace] = args;
      // Runs before the store is touched, so a refused write changes nothing.
      if (settingsStorage.isCoreOnly(namespace)) {
        throw new Error(`${namespace === 'auth' ? 'Auth' : namespace} storage is main-process only`);
      }
      const call = settingsStorage[operation] as (...args: unknown[]) => ReturnType<Operations['storage'][O]>;
      // The method was picked by name and has lost its object; apply gives it the store as `this`
      // again.
      return call.apply(settingsStorage, args);
    };
  }

  createDomainHandlers('storage', {
    get: open('get'),
    set: open('set'),
    delete: open('delete'),
    has: open('has'),
    getAll(caller, namespace) {
      // Goes through the same guard as the others, then drops secret keys. A window that needs a
      // secret has to ask for it by name with 'get'.
      const settings = open('getAll')(caller, namespace) as Record<string, unknown>;
      const isShown = ([key]: [string, unknown]) => !settingsStorage.isSecret(namespace, key);
      return Object.fromEntries(Object.entries(settings).filter(isShown));
    },
    setAll: open('setAll'),
    reset: open('reset'),
    clear: open('clear'),
    hasNamespace: open('hasNamespace'),
    getNamespaces: () => settingsStorage.getNamespaces().filter((name) => !settingsStorage.isCoreOnly(name)),
  });

  const stops = [
    settingsStorage.on('change', (event) => {
      // Asks about the key as well as the namespace, because single keys may be exempt:
      // 'user::server' of 'auth' is sent to windows, 'session' is not.
      if (!settingsStorage.isCoreOnly(event.namespace, event.key)) safeBroadcast('storage:changed', event);
    }),
    settingsStorage.on('reset', (event) => safeBroadcast('storage:reset', event)),
    settingsStorage.on('clear', (event) => safeBroadcast('storage:clear', event)),
  ];
  console.log('[Storage] IPC handlers registered');
  return () => {
    // Without this the listeners would stay on the shared store, and a second setup would send
    // each event twice.
    for (const stop of stops) stop();
  };
}
