/**
 * What a request waits for here, and how to refuse it meanwhile: others may need the memory that it holds. Its sender
 * may have hung up long ago.
 */
export function createWaits(onChange: () => void = () => {}) {
  const refusals = new Set<() => void>();
  let count = 0;
  return {
    isWaiting: () => count > 0,
    mayBeRefused: () => refusals.size > 0,
    refuse(): void {
      for (const refuse of [...refusals]) refuse();
    },
    /** Without `refuse`, the wait can't be cut short. What this returns is to be called once, at its end. */
    begin(refuse?: () => void): () => void {
      count += 1;
      if (refuse) refusals.add(refuse);
      onChange();
      return () => {
        count -= 1;
        if (refuse) refusals.delete(refuse);
        onChange();
      };
    },
  };
}

export type Waits = ReturnType<typeof createWaits>;
