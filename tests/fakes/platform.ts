import type { Platform } from '../../src/shared/platform';
import { TAX_PORTAL } from '../../src/shared/settings';

/**
 * A browser's extension interface in memory, for unit tests: `usePlatform(fakePlatform())`.
 * What a test needs to steer or to look at stands beside the real members, so that
 * `fake.storage.local.records`, `fake.native.onRequest` or `fake.runtime.onMessage.emit(…)` work.
 */
export const EXTENSION_ID = 'abcdefghijklmnopabcdefghijklmnop';

/** Its manifest asks for them. */
const OWN_SITES = [`${TAX_PORTAL.origin}/*`];

// biome-ignore lint/suspicious/noExplicitAny: listeners of every event of the interface
type Listener = (...given: any[]) => unknown;

export interface FakeEvent {
  addListener(listener: Listener): void;
  removeListener(listener: Listener): void;
  hasListener(listener: Listener): boolean;
  /** Calls every listener as the browser would; returns what each returned. */
  emit(...given: unknown[]): unknown[];
}

export function fakeEvent(): FakeEvent {
  const listeners = new Set<Listener>();
  return {
    addListener: (listener) => void listeners.add(listener),
    removeListener: (listener) => void listeners.delete(listener),
    hasListener: (listener) => listeners.has(listener),
    emit: (...given) => [...listeners].map((listener) => listener(...given)),
  };
}

function fakeArea(areaName: string, anyChange: FakeEvent) {
  const onChanged = fakeEvent();
  const area = {
    /** What is stored; a test may fill it before and read it after. */
    records: {} as Record<string, unknown>,
    /** While set, every write fails with this text. */
    writeError: null as string | null,
    onChanged,
    async get(keys?: string | string[] | Record<string, unknown> | null) {
      const defaults = typeof keys === 'object' && !Array.isArray(keys) ? (keys ?? {}) : {};
      const wanted = keys == null ? Object.keys(area.records) : [keys].flat().flatMap(namesOf);
      const found = wanted.filter((key) => key in area.records).map((key) => [key, area.records[key]]);
      return structuredClone({ ...defaults, ...Object.fromEntries(found) });
    },
    async set(records: Record<string, unknown>) {
      if (area.writeError !== null) throw new Error(area.writeError);
      // The browser stores JSON: fields without a value are dropped.
      change(JSON.parse(JSON.stringify(records)));
    },
    async remove(keys: string | string[]) {
      if (area.writeError !== null) throw new Error(area.writeError);
      change(Object.fromEntries([keys].flat().map((key) => [key, undefined])));
    },
    async clear() {
      await area.remove(Object.keys(area.records));
    },
    async setAccessLevel() {},
  };
  function change(records: Record<string, unknown>) {
    const changes: Record<string, chrome.storage.StorageChange> = {};
    for (const [key, newValue] of Object.entries(records)) {
      const oldValue = area.records[key];
      if (newValue === undefined) delete area.records[key];
      else area.records[key] = newValue;
      if (JSON.stringify(oldValue) !== JSON.stringify(newValue)) changes[key] = { oldValue, newValue };
    }
    if (Object.keys(changes).length === 0) return;
    onChanged.emit(changes);
    anyChange.emit(changes, areaName);
  }
  return area;
}

function namesOf(keys: string | Record<string, unknown>): string[] {
  return typeof keys === 'string' ? [keys] : Object.keys(keys);
}

/** The browser's side of a native-messaging port. */
export interface FakeNativePort {
  /** Sends one message to the extension. */
  answer(message: unknown): void;
  /** Closes the port from the application's side, with the browser's error text if there is one. */
  close(errorText?: string): void;
  /** True once either side has closed it. */
  closed: boolean;
}

function fakeNative(setLastError: (text: string | undefined) => void) {
  const native = {
    /** Every request in the order in which it was posted. */
    requests: [] as unknown[],
    /** Plays the native application; answers reach the extension after the posting call returned. */
    onRequest: (_request: unknown, port: FakeNativePort): void =>
      port.close('Specified native messaging host not found.'),
  };
  function connectNative(name: string) {
    const onMessage = fakeEvent();
    const onDisconnect = fakeEvent();
    const far: FakeNativePort = {
      closed: false,
      answer: (message) => queueMicrotask(() => far.closed || onMessage.emit(message, port)),
      close: (errorText) =>
        queueMicrotask(() => {
          if (far.closed) return;
          far.closed = true;
          setLastError(errorText);
          onDisconnect.emit(port);
          setLastError(undefined);
        }),
    };
    const port = {
      name,
      onMessage,
      onDisconnect,
      postMessage(request: unknown) {
        if (far.closed) throw new Error('Attempting to use a disconnected port object');
        native.requests.push(request);
        native.onRequest(request, far);
      },
      disconnect() {
        far.closed = true;
      },
    };
    return port;
  }
  return { native, connectNative };
}

function fakeTabs() {
  const tabs = {
    /** The open tabs; a test may put its own here. */
    open: [] as { id: number; url: string; active?: boolean; windowId?: number }[],
    async query({ url, active }: { url?: string | string[]; active?: boolean } = {}) {
      const starts = url === undefined ? [''] : [url].flat().map((pattern) => pattern.replace(/\*$/, ''));
      return tabs.open.filter(
        (tab) =>
          starts.some((start) => tab.url.startsWith(start)) &&
          (active === undefined || tab.active === active),
      );
    },
    async get(id: number) {
      const tab = tabs.open.find((open) => open.id === id);
      if (!tab) throw new Error(`No tab with id: ${id}.`);
      return tab;
    },
    async create({ url = '', active = true }: { url?: string; active?: boolean }) {
      const tab = { id: Math.max(0, ...tabs.open.map((open) => open.id)) + 1, url, active, windowId: 1 };
      tabs.open.push(tab);
      return tab;
    },
    async update(id: number, changes: { url?: string; active?: boolean }) {
      return Object.assign(await tabs.get(id), changes);
    },
    async remove(ids: number | number[]) {
      tabs.open = tabs.open.filter((tab) => ![ids].flat().includes(tab.id));
    },
  };
  return tabs;
}

function fakeAlarms() {
  const set = new Map<string, chrome.alarms.Alarm>();
  return {
    onAlarm: fakeEvent(),
    async create(name: string, info: chrome.alarms.AlarmCreateInfo) {
      const scheduledTime =
        info.when ?? Date.now() + (info.delayInMinutes ?? info.periodInMinutes ?? 0) * 60_000;
      set.set(name, {
        name,
        scheduledTime,
        periodInMinutes: info.periodInMinutes,
        persistAcrossSessions: true,
      });
    },
    get: async (name: string) => set.get(name),
    getAll: async () => [...set.values()],
    clear: async (name: string) => set.delete(name),
  };
}

function fakeAction() {
  const badge = { text: '', color: '' as unknown };
  return {
    badge,
    onClicked: fakeEvent(),
    getBadgeText: async () => badge.text,
    async setBadgeText({ text }: { text: string }) {
      badge.text = text;
    },
    async setBadgeBackgroundColor({ color }: { color: unknown }) {
      badge.color = color;
    },
  };
}

function fakeNotifications() {
  /** The notices on the screen, by id. */
  const shown: Record<string, { title: string; message: string }> = {};
  return {
    shown,
    onClicked: fakeEvent(),
    async create(id: string, { title, message }: { title: string; message: string }) {
      shown[id] = { title, message };
      return id;
    },
    clear: async (id: string) => delete shown[id],
  };
}

function fakePermissions() {
  const permissions = {
    /** The sites that the extension may reach. */
    origins: [...OWN_SITES],
    contains: async ({ origins = [] }: chrome.permissions.Permissions = {}) =>
      origins.every((one) => permissions.origins.includes(one)),
    request: async () => false,
  };
  return permissions;
}

function interfaceParts() {
  const storageChanged = fakeEvent();
  const tabs = fakeTabs();
  const { native, connectNative } = fakeNative((text) => {
    runtime.lastError = text === undefined ? undefined : { message: text };
  });
  const ownOrigin = `chrome-extension://${EXTENSION_ID}`;
  const runtime = {
    id: EXTENSION_ID,
    lastError: undefined as { message: string } | undefined,
    manifest: { manifest_version: 3, name: 'Quorvalen', version: '0.1.12', host_permissions: OWN_SITES },
    getManifest: () => runtime.manifest,
    getURL: (path: string) => `${ownOrigin}/${path.replace(/^\//, '')}`,
    connectNative,
    /** The extension's own pages that run in a tab. */
    getContexts: async () =>
      tabs.open
        .filter(({ url }) => url.startsWith(ownOrigin))
        .map(({ id, url, windowId }) => ({ documentUrl: url, tabId: id, windowId })),
    onMessage: fakeEvent(),
    onConnect: fakeEvent(),
    onInstalled: fakeEvent(),
    onStartup: fakeEvent(),
    onUpdateAvailable: fakeEvent(),
    /** How often the extension reloaded itself. */
    reloads: 0,
    reload: () => void runtime.reloads++,
    requestUpdateCheck: async () => ({ status: 'no_update' }),
    sendMessage: async (): Promise<unknown> => undefined,
  };
  return {
    native,
    runtime,
    storage: {
      local: fakeArea('local', storageChanged),
      session: fakeArea('session', storageChanged),
      sync: fakeArea('sync', storageChanged),
      onChanged: storageChanged,
    },
    tabs,
    windows: { update: async () => ({}) },
    alarms: fakeAlarms(),
    action: fakeAction(),
    notifications: fakeNotifications(),
    scripting: { executeScript: async (): Promise<unknown[]> => [] },
    permissions: fakePermissions(),
    management: { getSelf: async () => ({ installType: 'normal' }) },
  };
}

/** Replace a member with `Object.assign(fake.scripting, { executeScript: … })`. */
export type FakePlatform = Platform & ReturnType<typeof interfaceParts>;

export function fakePlatform(): FakePlatform {
  return interfaceParts() as unknown as FakePlatform;
}
