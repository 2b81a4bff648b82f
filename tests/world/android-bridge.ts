/**
 * The native part of the Android app, as a page meets it. It runs inside the page, before every other script,
 * so it may use nothing from outside itself. What it can't do alone it hands to `phoneCall`.
 */
export function installBridge(): void {
  const areas: Record<string, Storage> = { local: localStorage, sync: localStorage, session: sessionStorage };
  const phone = globalThis as unknown as { phoneCall(name: string, ...given: string[]): Promise<void> };
  // The prefix keeps areas apart that share a store: local and sync both lie in localStorage, so
  // key "a" becomes "local:a" or "sync:a". Without it, clearing one area would empty the other.
  const keyOf = (area: string, key: string) => `${area}:${key}`;
  const keysIn = (area: string) =>
    Object.keys(areas[area]!)
      .filter((key) => key.startsWith(`${area}:`))
      .map((key) => key.slice(area.length + 1));
  const remove = (area: string, keys: string[]) => {
    for (const key of keys) areas[area]!.removeItem(keyOf(area, key));
  };
  const bridge = {
    getConfigJson: () => JSON.stringify({ versionName: '1.0.0', versionCode: 10000 }),
    storageGet(area: string, keysJson: string | null) {
      // Null asks for the whole area; otherwise the JSON may hold one key or a list of them, and
      // flat() makes a list of both.
      const keys: string[] = keysJson === null ? keysIn(area) : [JSON.parse(keysJson)].flat();
      // Values were stored as JSON text, so they are joined in as they are; stringifying them
      // again would turn objects into strings. Keys without a value are left out.
      const found = keys.flatMap((key) => {
        const value = areas[area]!.getItem(keyOf(area, key));
        return value === null ? [] : [`${JSON.stringify(key)}:${value}`];
      });
      // When nothing was found the answer is an empty text, not "{}", so a caller has to check
      // before parsing.
      return found.length > 0 ? `{${found.join()}}` : '';
    },
    storageSet(area: string, itemsJson: string) {
      for (const [key, value] of Object.entries(JSON.parse(itemsJson)))
        areas[area]!.setItem(keyOf(area, key), JSON.stringify(value));
    },
    storageRemove: (area: string, keysJson: string) => remove(area, [JSON.parse(keysJson)].flat()),
    storageClear: (area: string) => remove(area, keysIn(area)),
    getTokenStatus: () => '',
    // Goes through storageSet so that the token gets the area's prefix and JSON quotes, which
    // storageGet relies on.
    completeAccountSync: (token: string) =>
      bridge.storageSet('local', JSON.stringify({ quorvalen_sync_token: token })),
    ...Object.fromEntries(
      ['httpRequestAsync', 'startAccountLogin', 'openExternalUrl', 'saveAndShareFile', 'printPage'].map(
        (name) => [name, (...given: string[]) => void phone.phoneCall(name, ...given)],
      ),
    ),
  };
  Object.assign(globalThis, { QuorvaAndroidBridge: bridge });
}
