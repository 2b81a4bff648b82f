import { fieldsOf, textOf } from '../shared/records';
import { APP_ORIGIN, EXTENSION_ID } from '../shared/settings';
import { failureText } from '../shared/text';
import { createEvent } from './event';
import type { phoneStorage } from './storage';

/** What the page does for the extension's interface. */
export interface PageSide {
  address(): string;
  /** Goes there, in the app or outside of it. */
  open(address: string): void;
  reload(): void;
  saveFile(name: string, address: string): Promise<void>;
}

type Callback = (answer?: unknown) => void;

/** The browser's extension interface, as far as the pages use it, on a phone that has no browser with one. */
export function phonePlatform(
  storage: ReturnType<typeof phoneStorage>,
  manifest: { name: string; version: string },
  answer: (message: unknown) => Promise<unknown>,
  page: PageSide,
) {
  let lastError: { message: string } | null = null;

  /** A member that tells its outcome by a promise, and also to a callback where one is given last. */
  const told =
    <Given extends unknown[], Answer>(member: (...given: Given) => Answer | Promise<Answer>) =>
    (...given: [...Given, Callback?] | Given): Promise<Answer> => {
      const callback = typeof given.at(-1) === 'function' ? (given.pop() as Callback) : undefined;
      const outcome = (async () => member(...(given as Given)))();
      if (callback)
        outcome.then(callback, (failure) => {
          lastError = { message: failureText(failure) };
          try {
            callback();
          } finally {
            lastError = null;
          }
        });
      return outcome;
    };

  const toldAll = <Members extends object>(members: Members) =>
    Object.fromEntries(Object.entries(members).map(([name, member]) => [name, told(member)])) as Members;

  const ownTab = () => ({ id: 1, active: true, url: page.address() });
  const never = () => createEvent<unknown[]>();
  const { local, sync, session } = storage.area;

  return {
    runtime: {
      id: EXTENSION_ID,
      get lastError() {
        return lastError;
      },
      onMessage: never(),
      onConnect: never(),
      onInstalled: never(),
      onStartup: never(),
      onUpdateAvailable: never(),
      getManifest: () => manifest,
      getURL: (path: string) => `${APP_ORIGIN}/${path.replace(/^\/+/, '')}`,
      reload: page.reload,
      /** Nobody is at the other end. */
      connect: ({ name = '' } = {}) => ({
        name,
        onMessage: never(),
        onDisconnect: never(),
        postMessage: () => undefined,
        disconnect: () => undefined,
      }),
      ...toldAll({
        getContexts: async () => [{ contextType: 'TAB', documentUrl: page.address(), tabId: 1 }],
        getPlatformInfo: async () => ({ os: 'android', arch: 'arm64', nacl_arch: 'arm64' }),
        requestUpdateCheck: async () => ({ status: 'no_update', version: manifest.version }),
        sendMessage: answer,
      }),
    },
    storage: {
      local: toldAll(local),
      sync: toldAll(sync),
      session: toldAll(session),
      onChanged: storage.onChanged,
    },
    tabs: {
      onUpdated: never(),
      onRemoved: never(),
      ...toldAll({
        getCurrent: async () => ownTab(),
        query: async () => [ownTab()],
        async create({ url = '' }) {
          if (url) page.open(url);
          return { id: 2, active: true, url };
        },
        async update(_id: number, { url = '' }) {
          if (isOwnAddress(url)) page.open(url);
          return { id: 1 };
        },
        /** The app has this page alone: without it, the main one shows. */
        remove: async () => page.open(`${APP_ORIGIN}/app.html`),
      }),
    },
    alarms: {
      onAlarm: never(),
      ...toldAll({
        create: async () => undefined,
        get: async () => undefined,
        clear: async () => false,
      }),
    },
    action: toldAll({ getUserSettings: async () => ({ isOnToolbar: true }) }),
    management: toldAll({
      getSelf: async () => ({ ...manifest, id: EXTENSION_ID, installType: 'normal' }),
    }),
    downloads: toldAll({
      async download(options: unknown) {
        const { url, filename } = fieldsOf(options);
        await page.saveFile(textOf(filename), textOf(url));
        return 1;
      },
    }),
    /** No browser stands in the way. What the phone can't reach all the same, its answers say. */
    permissions: toldAll({
      contains: async () => true,
      request: async () => true,
      remove: async () => true,
    }),
  };
}

export function isOwnAddress(address: string): boolean {
  return URL.parse(address)?.origin === APP_ORIGIN;
}
