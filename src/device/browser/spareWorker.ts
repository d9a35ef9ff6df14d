interface Started {
  /** It ended by itself, so it can't be given a task any more. */
  hasFailed(): boolean;
  end(): void;
}

/** Workers take a while to start, so one may be started before its task is there. It waits for so long. */
export function createSpare<Worker extends Started>(start: () => Worker, lifeMs: number) {
  let spare: Worker | undefined;
  let expiry: ReturnType<typeof setTimeout>;

  function drop(): void {
    clearTimeout(expiry);
    spare?.end();
    spare = undefined;
  }

  return {
    getReady(): void {
      if (spare?.hasFailed()) drop();
      spare ??= start();
      clearTimeout(expiry);
      expiry = setTimeout(drop, lifeMs);
    },
    take(): Worker {
      if (spare?.hasFailed()) drop();
      const worker = spare ?? start();
      clearTimeout(expiry);
      spare = undefined;
      return worker;
    },
  };
}
