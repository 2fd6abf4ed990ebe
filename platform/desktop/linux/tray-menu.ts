/*
 * Serves a menu over D-Bus as a tree of numbered entries, which the panel reads and clicks by
 * number. `set` builds a new tree, replaces the map from number to entry and raises the revision;
 * `LayoutUpdated` then tells the panel to fetch the layout again. Clicks come back through `Event`
 * or `EventGroup`, are looked up in the same map, and reach the callback of the latest `set`. Map,
 * callback and revision belong together and change without an `await` between them.
 */
import dbus, { type MessageBus } from 'dbus-native';
import type { MenuItem } from '../desktop.ts';

/** The menu of the tray item, which the panel draws: it asks for the entries and tells the choice (dbusmenu). */

export const TRAY_MENU_PATH = '/MenuBar';

/**
 * The protocol's fixed number for the top entry; `build` counts up from it and so starts at 1.
 */
const ROOT = 0;

interface Entry {
  id: number;
  properties: Record<string, unknown>;
  children: Entry[];
  choice?: string;
}

export interface TrayMenu {
  set(items: MenuItem[], onChoice: (id: string) => void): void;
}

export async function exportTrayMenu(bus: MessageBus): Promise<TrayMenu> {
  let revision = 1;
  let lastId = ROOT;
  // An empty root from the start, so a panel that asks before the first `set` gets an empty menu
  // and no error.
  let entries = new Map<number, Entry>([[ROOT, { id: ROOT, properties: {}, children: [] }]]);
  let choose: (id: string) => void = () => {};

  function build(item: MenuItem): Entry {
    const entry: Entry = {
      // Numbers are never used again, so a click on a menu that was just replaced hits nothing.
      id: ++lastId,
      properties: propertiesOf(item),
      children: item.type === 'submenu' ? item.items.map(build) : [],
      choice: 'id' in item ? item.id : undefined,
    };
    return entry;
  }

  // Other events, such as hovering, do nothing, and neither does a click on an unknown number or
  // on an entry without a `choice`.
  function click(id: number, event: string): void {
    const choice = entries.get(id)?.choice;
    if (event === 'clicked' && choice !== undefined) choose(choice);
  }

  const menu = dbus.defineInterface({
    name: 'com.canonical.dbusmenu',
    properties: {
      Version: { type: 'u', access: 'read', value: 3 },
      TextDirection: { type: 's', access: 'read', value: 'ltr' },
      Status: { type: 's', access: 'read', value: 'normal' },
      IconThemePath: { type: 'as', access: 'read', value: [] },
    },
    signals: {
      LayoutUpdated: { args: { revision: 'u', parent: 'i' } },
      ItemsPropertiesUpdated: { args: { updatedProps: 'a(ia{sv})', removedProps: 'a(ias)' } },
      ItemActivationRequested: { args: { id: 'i', timestamp: 'u' } },
    },
    methods: {
      GetLayout: {
        in: { parentId: 'i', recursionDepth: 'i', propertyNames: 'as' },
        out: { revision: 'u', layout: '(ia{sv}av)' },
        handler({ parentId, recursionDepth }: { parentId: number; recursionDepth: number }) {
          const entry = entries.get(parentId);
          if (!entry) throw new Error(`No menu entry ${parentId}`);
          return { revision, layout: layoutOf(entry, recursionDepth) };
        },
      },
      GetGroupProperties: {
        in: { ids: 'ai', propertyNames: 'as' },
        out: { properties: 'a(ia{sv})' },
        handler({ ids }: { ids: number[] }) {
          // An empty list asks for every entry. Unknown numbers are left out of the answer and
          // don't fail the call, unlike in `GetProperty`.
          const wanted = ids.length > 0 ? ids : [...entries.keys()];
          return wanted.flatMap((id) => {
            const entry = entries.get(id);
            return entry ? [[id, entry.properties]] : [];
          });
        },
      },
      GetProperty: {
        in: { id: 'i', name: 's' },
        out: { value: 'v' },
        handler({ id, name }: { id: number; name: string }) {
          const value = entries.get(id)?.properties[name];
          if (value === undefined) throw new Error(`Menu entry ${id} has no ${name}`);
          return value;
        },
      },
      Event: {
        in: { id: 'i', eventId: 's', data: 'v', timestamp: 'u' },
        handler: ({ id, eventId }: { id: number; eventId: string }) => click(id, eventId),
      },
      EventGroup: {
        in: { events: 'a(isvu)' },
        out: { idErrors: 'ai' },
        handler({ events }: { events: [number, string][] }) {
          for (const [id, event] of events) click(id, event);
          // `click` passes over unknown numbers without a word, so they are reported here.
          return events.map(([id]) => id).filter((id) => !entries.has(id));
        },
      },
      AboutToShow: { in: { id: 'i' }, out: { needUpdate: 'b' }, handler: () => false },
      AboutToShowGroup: {
        in: { ids: 'ai' },
        out: { updatesNeeded: 'ai', idErrors: 'ai' },
        handler: () => ({ updatesNeeded: [], idErrors: [] }),
      },
    },
  });
  await bus.export(TRAY_MENU_PATH, menu);

  return {
    set(items, onChoice) {
      const root: Entry = {
        id: ROOT,
        properties: { 'children-display': text('submenu') },
        children: items.map(build),
      };
      entries = new Map();
      const keep = (entry: Entry) => {
        entries.set(entry.id, entry);
        entry.children.forEach(keep);
      };
      keep(root);
      choose = onChoice;
      revision += 1;
      // Names the root as the parent, since every entry below it has a new number; a smaller
      // update would leave old numbers in the panel.
      menu.emit.LayoutUpdated?.(revision, ROOT);
    },
  };
}

/**
 * Values in `a{sv}` carry their own type, so each property is wrapped in a variant.
 */
const text = (value: string) => new dbus.Variant('s', value);
const flag = (value: boolean) => new dbus.Variant('b', value);

function propertiesOf(item: MenuItem): Record<string, unknown> {
  if (item.type === 'separator') return { type: text('separator') };
  const properties: Record<string, unknown> = {
    // A single underscore would underline the next letter.
    label: text(item.label.replaceAll('_', '__')),
    enabled: flag(item.enabled ?? true),
  };
  if (item.type === 'submenu') {
    properties['children-display'] = text('submenu');
    return properties;
  }
  if (item.type === 'check' || item.type === 'radio') {
    properties['toggle-type'] = text(item.type === 'check' ? 'checkmark' : 'radio');
    properties['toggle-state'] = new dbus.Variant('i', item.checked ? 1 : 0);
  }
  if (item.accelerator) {
    // `CommandOrControl+Shift+K` gives `['Control', 'Shift', 'K']`: names that aren't in the table
    // stay as they are. The outer list is needed because the property holds a list of key
    // combinations.
    const keys = item.accelerator.split('+').map((key) => MODIFIER_NAMES[key] ?? key);
    properties.shortcut = new dbus.Variant('aas', [keys]);
  }
  return properties;
}

const MODIFIER_NAMES: Record<string, string> = {
  CommandOrControl: 'Control',
  Ctrl: 'Control',
  Win: 'Super',
  Meta: 'Super',
};

/** A depth of -1 means everything below. */
function layoutOf(entry: Entry, depth: number): unknown[] {
  // With a depth of 1 the children are listed, but with empty lists of their own. From -1 the
  // count goes to -2 and on, never meets 0, and ends where entries have no children.
  const children =
    depth === 0
      ? []
      : entry.children.map((child) => new dbus.Variant('(ia{sv}av)', layoutOf(child, depth - 1)));
  return [entry.id, entry.properties, children];
}
