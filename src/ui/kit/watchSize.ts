/**
 * Calls back with the first layout and after each change of an element's size, before it is painted. What a
 * lock has taken out of the document has no size, and keeps the one it had.
 */
export function watchSize(elements: readonly Element[], onSize: () => void): () => void {
  const observer = new ResizeObserver((entries) => {
    if (entries.some(({ target }) => target.isConnected)) onSize();
  });
  for (const element of elements) observer.observe(element);
  return () => observer.disconnect();
}
