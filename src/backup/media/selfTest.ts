/** For diagnostics: whether this phone reads back the containers that it makes. */

import { device } from "@/device";
import { toHex } from "@/wire/bytes";
import { backupAccount } from "../account";
import { qlog } from "../log";
import { getBackupDir } from "../names";
import { decryptBackupMediaFile, encryptBackupMediaFile, getBackupMediaKey } from "./containers";

/**
 * Passed to the encryption as its chunk size and used to size the cases as well, so changing it
 * moves the boundary cases along with it.
 */
const CHUNK_BYTES = 65_536;
const PATTERN = "Yarvo backup self-test. ";

/** Bytes. */
const CASES = {
  empty: 0,
  "one-byte": 1,
  "sub-chunk": CHUNK_BYTES - 1,
  "exact-chunk": CHUNK_BYTES,
  "chunk-plus-one": CHUNK_BYTES + 1,
  "multi-chunk": 3 * CHUNK_BYTES + 12_345,
};

/**
 * Reads the whole file into memory, which for the largest case, 3 × 65,536 + 12,345, means 208,953
 * bytes.
 */
async function digestOf(path: string): Promise<string> {
  const bytes = await (await device.files.read(path)).arrayBuffer();
  return toHex(new Uint8Array(await crypto.subtle.digest("SHA-256", bytes)));
}

async function passes(name: string, size: number, key: string): Promise<boolean> {
  const folder = `${getBackupDir()}/selftest`;
  const plain = `${folder}/plain_${name}`;
  const container = `${folder}/container_${name}.ybkm`;
  const output = `${folder}/out_${name}`;
  try {
    // The pattern is 24 ASCII characters, so characters and bytes count alike. `repeat` drops the
    // fraction: 65,535 / 24 + 1 is about 2,731.6, so 2,731 copies give 65,544 characters, cut to
    // 65,535. The added 1 covers the remainder, and size 0 yields empty text.
    await device.files.write(plain, PATTERN.repeat(size / PATTERN.length + 1).slice(0, size));
    if (!(await encryptBackupMediaFile(plain, container, key, CHUNK_BYTES))) {
      qlog("selftest:", name, "FAILED — could not build container");
      return false;
    }
    if ((await decryptBackupMediaFile(container, output, key)) !== "written") {
      qlog("selftest:", name, "FAILED — could not decrypt");
      return false;
    }
    return (await digestOf(plain)) === (await digestOf(output));
  } catch (error) {
    qlog("selftest:", name, "FAILED —", error);
    return false;
  } finally {
    // Runs after each return and after a throw alike, so a failed case clears its files too.
    await device.files.deleteLocalFiles([plain, container, output]);
  }
}

/** Every case runs, whatever became of those before. */
export async function verifyMediaContainerRoundTrip(): Promise<boolean> {
  const key = await getBackupMediaKey(backupAccount());
  if (!key) {
    qlog("selftest: ABORT — no media key");
    return false;
  }
  let allPassed = true;
  for (const [name, size] of Object.entries(CASES)) {
    if (!(await passes(name, size, key))) allPassed = false;
  }
  return allPassed;
}
