import { onTestFinished, vi } from "vitest";

/** A request that waits until the test answers it. */
export interface HeldRequest {
  /** Path and query. */
  path: string;
  headers: Headers;
  body: unknown;
  /** A text goes as it is, and anything else as JSON. */
  answer(body: unknown, status?: number): Promise<void>;
  /** Answers with a status and no body. */
  fail(status: number): Promise<void>;
}

/** Lets everything run that doesn't wait for a timer or an answer. */
export async function settle(): Promise<void> {
  await vi.advanceTimersByTimeAsync(0);
}

/**
 * Puts the network and the clock into the test's hands until it ends, for the orders of events that
 * a real server can't be made to produce. Returns the requests so far.
 */
export function scriptHttp(): HeldRequest[] {
  const requests: HeldRequest[] = [];
  vi.useFakeTimers();
  vi.stubGlobal("fetch", (url: string, { headers, body, signal }: RequestInit) => {
    return new Promise((resolve, reject) => {
      signal?.addEventListener("abort", () => reject(signal.reason));
      const respond = (status: number, text: string) => {
        resolve({ status, text: async () => text });
        return settle();
      };
      const { pathname, search } = new URL(url);
      requests.push({
        path: pathname + search,
        headers: new Headers(headers),
        body: typeof body === "string" ? JSON.parse(body) : body,
        answer: (reply, status = 200) =>
          respond(status, typeof reply === "string" ? reply : JSON.stringify(reply)),
        fail: (status) => respond(status, ""),
      });
    });
  });
  onTestFinished(() => {
    vi.unstubAllGlobals();
    vi.useRealTimers();
  });
  return requests;
}
