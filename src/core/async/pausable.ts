/** A timer that leaves out its pauses. The result lets it go on, and returns what pauses it. */
export function createPausable(ms: number, onOver: () => void): () => () => void {
  let left = ms;
  return () => {
    const since = performance.now();
    const timer = setTimeout(onOver, left);
    return () => {
      clearTimeout(timer);
      left -= performance.now() - since;
    };
  };
}
