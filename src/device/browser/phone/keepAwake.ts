/** A screen that dims hides the page, and that ends what records or talks. The browser may refuse. */
export function keepAwake(): () => void {
  let lock: Promise<WakeLockSentinel | undefined> | undefined;
  // The browser releases the lock whenever the page is hidden.
  function hold(): void {
    if (document.visibilityState !== "visible") return;
    lock = navigator.wakeLock?.request("screen").catch(() => undefined);
  }
  hold();
  document.addEventListener("visibilitychange", hold);
  return () => {
    document.removeEventListener("visibilitychange", hold);
    void lock?.then((held) => held?.release());
  };
}
