/** An event as the browser's extension interface has them. */
export function createEvent<Given extends unknown[]>() {
  type Listener = (...given: Given) => unknown;
  const listeners = new Set<Listener>();
  return {
    addListener: (listener: Listener) => void listeners.add(listener),
    removeListener: (listener: Listener) => void listeners.delete(listener),
    hasListener: (listener: Listener) => listeners.has(listener),
    hasListeners: () => listeners.size > 0,
    /** One that fails keeps none of the others from hearing of it. */
    emit(...given: Given) {
      for (const listener of [...listeners])
        try {
          listener(...given);
        } catch (failure) {
          reportError(failure);
        }
    },
  };
}
