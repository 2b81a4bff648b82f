/** What the Android app's native part offers a page. Each call waits for its end; texts in, texts out. */
export interface AndroidBridge {
  getConfigJson(): string;
  storageGet(area: string, keysJson: string | null): string;
  storageSet(area: string, itemsJson: string): void;
  storageRemove(area: string, keysJson: string): void;
  storageClear(area: string): void;
  /** Answered through `__qvOnHttpResult`, once for each id. */
  httpRequestAsync(id: string, method: string, url: string, headersJson: string, bodyBase64: string): void;
  /** Of a token on the phone's own port. */
  getTokenStatus(): string;
  /** Afterwards the local area holds the token. */
  completeAccountSync(token: string, email: string): void;
  startAccountLogin(url: string): void;
  openExternalUrl(url: string): void;
  saveAndShareFile(name: string, type: string, base64: string): void;
  printPage(title: string): void;
}

/** None where a browser shows the page. */
export function androidBridge(): AndroidBridge | undefined {
  return (globalThis as { QuorvaAndroidBridge?: AndroidBridge }).QuorvaAndroidBridge;
}
