/*
 * Keeps a tray menu as numbered entries and answers the desktop's questions about it over the bus.
 * Setting items builds a tree under a root with id 0, indexes it by id, raises the revision and
 * signals the change. The desktop then fetches the layout by id and sends back the id of what was
 * clicked, which leads through the same index to the function to run.
 */
import type { Variant } from 'dbus-native';
import type { MenuItem } from '../../index';

export const menuPath = '/MenuBar';
const interfaceName = 'com.canonical.dbusmenu';

type Properties = Record<string, Variant>;
type Layout = [id: number, properties: Properties, children: Variant<Layout>[]];

interface Entry {
  id: number;
  properties: Properties;
  run?: () => void;
  children: Entry[];
}

/** A menu that is offered on the message bus; the desktop draws it and tells what was chosen. */
export function createTrayMenu({ defineInterface, Variant }: typeof import('dbus-native')) {
  let revision = 1;
  let entries = new Map<number, Entry>();

  /** Numbers the items in reading order, from 1 on; standard items need a window, and have none here. */
  function toEntries(items: MenuItem[], nextId: () => number): Entry[] {
    return items.flatMap((item): Entry[] => {
      // Left out before a number is taken, so it leaves no gap in the ids.
      if (item.type === 'role') return [];
      // Taken before the children are numbered, so a submenu with id 3 has its first child at 4.
      const id = nextId();
      if (item.type === 'separator') {
        return [{ id, properties: { type: new Variant('s', 'separator') }, children: [] }];
      }
      // An underscore would mark the letter that chooses the item.
      const label = new Variant('s', item.label.replaceAll('_', '__'));
      if (item.type === 'item') return [{ id, properties: { label }, run: item.run, children: [] }];
      const properties = { label, 'children-display': new Variant('s', 'submenu') };
      return [{ id, properties, children: toEntries(item.items, nextId) }];
    });
  }

  function toLayout({ id, properties, children }: Entry, depth: number): Layout {
    // Depth 1 gives the children without their own children. A depth of -1 counts further down and
    // never meets 0, so it gives the whole tree.
    const shown = depth === 0 ? [] : children;
    return [
      id,
      properties,
      shown.map((child) => new Variant('(ia{sv}av)', toLayout(child, depth - 1))),
    ];
  }

  function numberItems(items: MenuItem[]): void {
    let lastId = 0;
    const nextId = () => {
      lastId += 1;
      return lastId;
    };
    const root = {
      id: 0,
      properties: { 'children-display': new Variant('s', 'submenu') },
      children: toEntries(items, nextId),
    };
    // Flattens the tree, root included, so that an entry at any level can be found by its id.
    const withChildren = (entry: Entry): Entry[] => [
      entry,
      ...entry.children.flatMap(withChildren),
    ];
    entries = new Map(withChildren(root).map((entry) => [entry.id, entry]));
  }

  const choose = (id: number, event: string) => {
    // Other events, unknown ids, and entries without a function, such as separators and submenus,
    // do nothing.
    if (event === 'clicked') entries.get(id)?.run?.();
  };

  const definition = defineInterface({
    name: interfaceName,
    properties: {
      Version: { type: 'u', access: 'read', value: 3 },
      TextDirection: { type: 's', access: 'read', value: 'ltr' },
      Status: { type: 's', access: 'read', value: 'normal' },
      IconThemePath: { type: 'as', access: 'read', value: [] },
    },
    methods: {
      GetLayout: {
        in: { parentId: 'i', recursionDepth: 'i', propertyNames: 'as' },
        out: { revision: 'u', layout: '(ia{sv}av)' },
        handler({ parentId, recursionDepth }: { parentId: number; recursionDepth: number }) {
          // An unknown id gets an empty layout under that id instead of an error.
          const entry = entries.get(parentId) ?? { id: parentId, properties: {}, children: [] };
          return { revision, layout: toLayout(entry, recursionDepth) };
        },
      },
      GetGroupProperties: {
        in: { ids: 'ai', propertyNames: 'as' },
        out: { properties: 'a(ia{sv})' },
        // An empty list asks for all entries, the root among them; unknown ids are dropped from
        // the answer.
        handler: ({ ids }: { ids: number[] }) =>
          (ids.length > 0 ? ids : [...entries.keys()])
            .filter((id) => entries.has(id))
            .map((id) => [id, entries.get(id)!.properties]),
      },
      GetProperty: {
        in: { id: 'i', name: 's' },
        out: { value: 'v' },
        handler: ({ id, name }: { id: number; name: string }) =>
          entries.get(id)?.properties[name] ?? new Variant('s', ''),
      },
      Event: {
        in: { id: 'i', eventId: 's', data: 'v', timestamp: 'u' },
        handler: ({ id, eventId }: { id: number; eventId: string }) => choose(id, eventId),
      },
      EventGroup: {
        in: { events: 'a(isvu)' },
        out: { idErrors: 'ai' },
        handler({ events }: { events: [number, string][] }) {
          // Known ids are acted on even if others in the group are unknown; the unknown ones are
          // returned as errors.
          for (const [id, event] of events) choose(id, event);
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
    signals: {
      LayoutUpdated: { args: { revision: 'u', parent: 'i' } },
      ItemsPropertiesUpdated: { args: { updated: 'a(ia{sv})', removed: 'a(ias)' } },
    },
  });
  // Puts the root in place, so a panel that asks before any items are set gets an empty menu with
  // revision 1.
  numberItems([]);

  return {
    definition,
    setItems(items: MenuItem[]) {
      // Entries and revision are both new before the signal goes out, so a panel that fetches in
      // response gets a matching pair. The 0 names the root: the whole menu has changed.
      numberItems(items);
      revision += 1;
      definition.emit.LayoutUpdated!(revision, 0);
    },
  };
}
