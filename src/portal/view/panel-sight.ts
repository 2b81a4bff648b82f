/** The browser looks so often at the most. */
const EVERY_MS = 100;
/** A page can shrink itself, and with it whatever it shows. */
const LEAST_WIDTH = 180;

/**
 * Tells whether the owner sees the whole element, and whenever that changes. Covers count that let clicks and
 * keys through, as does whatever the page does to the element's surroundings. Returns what ends the watch.
 */
export function watchSight(element: Element, tell: (isSeen: boolean) => void): () => void {
  // TypeScript doesn't know the two fields yet.
  const options = { threshold: 1, trackVisibility: true, delay: EVERY_MS };
  const observer = new IntersectionObserver((looks) => {
    const latest = looks.at(-1) as IntersectionObserverEntry & { isVisible: boolean };
    tell(latest.isVisible && latest.boundingClientRect.width >= LEAST_WIDTH);
  }, options);
  observer.observe(element);
  return () => observer.disconnect();
}

/** Looks once more, since a watch tells of a change a moment late. */
export function isInSight(element: Element): Promise<boolean> {
  return new Promise((resolve) => {
    const end = watchSight(element, (isSeen) => {
      end();
      resolve(isSeen);
    });
  });
}
