/** The wrapped keys where they lie: at the server, or in local mode on this phone. */
import { apiService } from "@/api";
import { askForNewest, createNewestWord } from "@/core/async/newestWord";
import { createSharedRuns } from "@/core/async/serial";
import { within } from "@/core/async/within";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { EYarvoBackupNetwork, EYarvoBackupSchedule } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import type { BackupKeyBlobs } from "./blobs";
import { askBackupServer, changeAtServer, isLocalKeyMode, thisDevice } from "./requests";

const CACHED_FOR_MS = 5000;

export interface RecoverySettings {
  includeMedia?: boolean;
  network?: EYarvoBackupNetwork;
  schedule?: EYarvoBackupSchedule;
}

const shared = createSharedRuns<BackupKeyBlobs | null | undefined>();
let cache: { account: string; isFresh: () => boolean; blobs: BackupKeyBlobs | null } | undefined;

/** Since when the stored keys are known, whichever account's they are. */
const words = createNewestWord();
const KEYS = "keys";

/** To be called when the stored keys have changed, or may have. */
export function invalidateBackupKeys(): void {
  words.noteChange(KEYS);
  cache = undefined;
}

function readLocal(account: string): BackupKeyBlobs | null {
  const stored = recordFrom(backupPrefs.keyBlobs.of(account).get());
  const [password, phrase] = [textFrom(stored.password), textFrom(stored.phrase)];
  return password && phrase ? { password, phrase } : null;
}

function fetchFromServer(account: string): Promise<BackupKeyBlobs | null | undefined> {
  return askForNewest(async (asked) => {
    const answer = await askBackupServer(account, apiService.ybGetRecovery);
    if (!answer) return undefined;
    const { cloudPassword: password = "", recoveryPhrase: phrase = "" } = answer.data ?? {};
    const blobs = password || phrase ? { password, phrase } : null;
    words.take(KEYS, asked);
    cache = { account, isFresh: within(CACHED_FOR_MS), blobs };
    return blobs;
  });
}

/** Null when there are none, and `undefined` when the server can't be asked. */
export async function fetchBackupKeys(account: string): Promise<BackupKeyBlobs | null | undefined> {
  if (isLocalKeyMode()) return readLocal(account);
  const isFresh = cache?.account === account && cache.isFresh();
  return isFresh ? cache?.blobs : shared(account, () => fetchFromServer(account));
}

export async function uploadBackupKeys(
  account: string,
  blobs: BackupKeyBlobs,
  settings: RecoverySettings = {},
): Promise<boolean> {
  if (isLocalKeyMode()) {
    await backupPrefs.keyBlobs.of(account).save(JSON.stringify(blobs));
    return true;
  }
  const isStored = await changeAtServer(account, () =>
    apiService.ybAddRecovery({
      CloudPassword: blobs.password,
      RecoveryPhrase: blobs.phrase,
      IncludeMedia: settings.includeMedia ?? false,
      Network: settings.network ?? EYarvoBackupNetwork.wifi,
      Schedule: settings.schedule ?? EYarvoBackupSchedule.daily,
      ...thisDevice(),
    }),
  );
  // Without an answer, the server may have stored the keys all the same.
  invalidateBackupKeys();
  return isStored;
}

/** Also false when there are no keys yet whose part under the PIN could be replaced. */
export async function updateBackupKeyPassword(account: string, password: string): Promise<boolean> {
  if (isLocalKeyMode()) {
    const stored = readLocal(account);
    return stored !== null && uploadBackupKeys(account, { ...stored, password });
  }
  const answer = await askBackupServer(account, () =>
    apiService.ybUpdateRecovery({ CloudPassword: password }),
  );
  invalidateBackupKeys();
  return answer !== undefined && answer.data !== "not_exists";
}

/** Forgets the wrapped keys on this phone alone. */
export function clearStoredKeyBlobs(account: string): void {
  invalidateBackupKeys();
  backupPrefs.keyBlobs.of(account).remove();
}
