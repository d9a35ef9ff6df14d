import { SECOND } from "../time";

/** Shorter than the app's own patience, so that the app hears why a request failed. */
const PATIENCE = 8 * SECOND;

/** Gives the reply's text; rejects unless the service answers with a success, and once the server stops. */
export async function postJson(url: string, body: object, stopping: AbortSignal): Promise<string> {
  const response = await fetch(url, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify(body),
    signal: AbortSignal.any([stopping, AbortSignal.timeout(PATIENCE)]),
  });
  const text = await response.text();
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return text;
}

/** Fit for the log: the service's address may hold a key, and errors like to quote it. */
export function describeFailure(error: unknown): string {
  if (!(error instanceof Error)) return "unknown failure";
  return /^HTTP \d+$/.test(error.message) ? error.message : error.name;
}
