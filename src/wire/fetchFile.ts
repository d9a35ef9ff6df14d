// Fetches the app's own files, for the page and for the service worker. The build writes this file into the worker,
// so it imports nothing.

const SILENCE_MS = 10_000;
const LOOK_MS = 1000;

/** When the last bytes came, of any file: of many that are asked for at once, most wait for a connection. */
let lastSign = 0;

/**
 * Resolves once the whole file is here, and rejects when the line falls silent. The answer is the server's own: a
 * browser keeps no compiled code for one that was made here.
 */
async function fetchUnlessSilent(path: string): Promise<Response> {
  const silence = new AbortController();
  const startedAt = performance.now();
  const timer = setInterval(() => {
    if (performance.now() - Math.max(startedAt, lastSign) > SILENCE_MS) silence.abort();
  }, LOOK_MS);
  try {
    const response = await fetch(path, { signal: silence.signal });
    const reader = response.clone().body?.getReader();
    while (reader && !(await reader.read()).done) lastSign = performance.now();
    return response;
  } finally {
    clearInterval(timer);
  }
}

/** Tries again when the line falls silent, `tries` times in all. */
export async function fetchFile(path: string, tries: number): Promise<Response> {
  try {
    return await fetchUnlessSilent(path);
  } catch (error) {
    const wasSilent = error instanceof DOMException && error.name === "AbortError";
    if (!wasSilent || tries === 1) throw error;
    return fetchFile(path, tries - 1);
  }
}
