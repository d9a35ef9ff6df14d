/** Whether an upload can begin, and how large it may be. */
import { createSharedRuns } from "@/core/async/serial";
import { within } from "@/core/async/within";
import { logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { fetchWhole } from "@/core/server/fetchWhole";
import { device } from "@/device";
import { UPLOAD_LIMIT_HEADER } from "@/wire/files";

const PROBE_DEADLINE_MS = 4000;
const PROBE_HOLDS_MS = 10_000;

interface UploadServer {
  /** Bytes of ciphertext. */
  limit: number;
}

const probes = createSharedRuns<UploadServer | null>();
let lastAnswer: (UploadServer & { isFresh: () => boolean }) | undefined;

/** Any answer will do, as it shows that the server is there. */
async function probe(base: string): Promise<UploadServer | null> {
  try {
    const url = `${base}?probe=${Date.now()}`;
    const { headers } = await fetchWhole(url, PROBE_DEADLINE_MS, { method: "HEAD" });
    const limit = Number(headers.get(UPLOAD_LIMIT_HEADER)) || Number.POSITIVE_INFINITY;
    lastAnswer = { limit, isFresh: within(PROBE_HOLDS_MS) };
    return lastAnswer;
  } catch (error) {
    logFailure("Probing the upload server", error);
    return null;
  }
}

/** Called when an upload moves. On a slow line, the answer to a probe would come too late behind it. */
export function confirmUploadServer(): void {
  if (lastAnswer) lastAnswer = { ...lastAnswer, isFresh: within(PROBE_HOLDS_MS) };
}

/** Null when it can't be reached. */
export async function findUploadServer(): Promise<UploadServer | null> {
  if (!device.network.isConnected()) return null;
  if (lastAnswer?.isFresh()) return lastAnswer;
  const base = globalState.apiUrls.fileUploader;
  return probes(base, () => probe(base));
}

export async function isUploadNetworkUsable(): Promise<boolean> {
  return (await findUploadServer()) !== null;
}
