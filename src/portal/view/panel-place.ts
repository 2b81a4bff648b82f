import { dress } from './panel-look';

/** The panel's own element at the end of the portal's page, whose content the page's scripts can't reach. */
export interface PanelPlace {
  host: HTMLElement;
  root: ShadowRoot;
  /** Puts the panel there, unless it is; false while the page has no room for it yet. */
  take(): boolean;
  /**
   * Watches whether the panel stays there and typing in it private: moved into a frame, or shown again
   * after the page wrote itself anew, its field would be typed in before listeners of the page.
   * The browser tells of it before the next key. Returns what ends the watch.
   */
  watch(isPrivate: () => boolean, onMoved: () => void): () => void;
}

export function createPanelPlace(): PanelPlace {
  const host = document.createElement('div');
  host.id = 'quorvalen-portal-hud-host';
  const root = host.attachShadow({ mode: 'closed' });
  return {
    host,
    root,
    take() {
      if (host.isConnected && host.ownerDocument === document) return true;
      const parent = document.body ?? document.documentElement;
      if (!parent) return false;
      parent.append(host);
      // It loses its styles, too, when the page takes it into another document.
      if (root.adoptedStyleSheets.length === 0) dress(root);
      return true;
    },
    watch(isPrivate, onMoved) {
      const home = host.parentNode;
      const observer = new MutationObserver(() => {
        const isHome = host.parentNode === home && home?.getRootNode() === document;
        if (!isHome || !isPrivate()) onMoved();
      });
      observer.observe(document, { childList: true, subtree: true });
      return () => observer.disconnect();
    },
  };
}
