const SIGNS_OF_USE = ["pointerdown", "pointermove", "pointerup", "keydown", "focusin"];

/** Calls back once nobody has used the page for `ms`, nor does so then. The result calls that off. */
export function onceUnused(
  page: EventTarget,
  ms: number,
  isInUse: () => boolean,
  step: () => void,
): () => void {
  let timer: ReturnType<typeof setTimeout>;
  const look = () => (isInUse() ? wait() : step());
  function wait(): void {
    clearTimeout(timer);
    timer = setTimeout(look, ms);
  }
  wait();
  const listening = new AbortController();
  const options = { capture: true, passive: true, signal: listening.signal };
  for (const sign of SIGNS_OF_USE) page.addEventListener(sign, wait, options);
  return () => {
    listening.abort();
    clearTimeout(timer);
  };
}
