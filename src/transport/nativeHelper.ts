import { fetchWhole } from "@/core/server/fetchWhole";
import { ExpectedError } from "@/wire/expected";

const PROBE_DEADLINE_MS = 15_000;

/** A store that mayn't be listed answers 403 for a file that isn't there. */
const ABSENT = [403, 404];

/** Rejects when the store can't be asked, so that an outage never reads as "there is no backup". */
async function checkS3BackupFileExists(url: string): Promise<{ exists: boolean }> {
  const { ok, status } = await fetchWhole(url, PROBE_DEADLINE_MS, {
    method: "HEAD",
    cache: "no-store",
  });
  if (!ok && !ABSENT.includes(status)) throw new ExpectedError(`The file store answered ${status}`);
  return { exists: ok };
}

/** Operations on files in the cloud store. */
export const nativeHelper = { checkS3BackupFileExists };
