/** Whatever somebody waits for comes first. Not every browser can tell when that is done. */
export const oncePageIsIdle = () =>
  new Promise<unknown>((resolve) =>
    "requestIdleCallback" in globalThis ? requestIdleCallback(resolve) : setTimeout(resolve),
  );
