import { UnreachableError } from "@/wire/expected";

export interface WholeAnswer {
  ok: boolean;
  status: number;
  headers: Headers;
  body: Blob;
}

/**
 * For addresses outside the API. `fetch` tells of a dead line with a `TypeError`, which would pass
 * for a fault of ours.
 */
export async function fetchWhole(
  url: string,
  deadlineMs: number,
  request: RequestInit = {},
): Promise<WholeAnswer> {
  try {
    const response = await fetch(url, { ...request, signal: AbortSignal.timeout(deadlineMs) });
    const { ok, status, headers } = response;
    return { ok, status, headers, body: await response.blob() };
  } catch (cause) {
    throw new UnreachableError("The address couldn't be reached", { cause });
  }
}
