/**
 * A container is an encrypted file that says itself how to open it. Before the chunks stand their size,
 * a salt, and a mark of the key, by which the wrong key is told from a damaged file.
 */
import { fromHex, toHex } from "@/wire/bytes";
import { createHash } from "@/wire/digest";
import type { ContainerJob } from "../backupTypes";
import type { Files } from "../types";
import { writeWhole } from "../wholeFile";
import { TransferError, type Transfers } from "./types";

const DEFAULT_CHUNK_BYTES = 256 * 1024;
/** A damaged head must not ask for more memory than there is. */
const MOST_CHUNK_BYTES = 16 * 1024 * 1024;

const SIZE_BYTES = 4;
const SALT_BYTES = 16;
const SALT_END = SIZE_BYTES + SALT_BYTES;
const MARK_BYTES = 16;
const HEAD_BYTES = SALT_END + MARK_BYTES;

const markOf = async (salt: string, key: string) =>
  (await createHash(`${salt}:${key}`)).slice(0, 2 * MARK_BYTES);

export function createContainers(files: Files, transfers: Transfers) {
  return {
    async encryptBackupMediaFile(job: ContainerJob, signal: AbortSignal): Promise<void> {
      const { key, from, to, chunkBytes = DEFAULT_CHUNK_BYTES } = job;
      const head = new Uint8Array(HEAD_BYTES);
      new DataView(head.buffer).setUint32(0, chunkBytes);
      crypto.getRandomValues(head.subarray(SIZE_BYTES, SALT_END));
      const salt = toHex(head.subarray(0, SALT_END));
      head.set(fromHex(await markOf(salt, key)), SALT_END);
      const content = await files.read(from);
      await writeWhole(files, to, (part) =>
        transfers.encryptFile(
          { content, key, salt, head, chunkBytes, to: part },
          { signal, onProgress() {} },
        ),
      );
    },

    async decryptBackupMediaFile({ key, from, to }: ContainerJob, signal: AbortSignal) {
      const file = await files.read(from);
      // Each part that is cut from a file on the disk is another trip to it.
      const isSmall = file.size <= DEFAULT_CHUNK_BYTES;
      const container = isSmall ? new Blob([await file.arrayBuffer()]) : file;
      const head = new Uint8Array(await container.slice(0, HEAD_BYTES).arrayBuffer());
      const chunkBytes = head.length === HEAD_BYTES ? new DataView(head.buffer).getUint32(0) : 0;
      if (chunkBytes === 0 || chunkBytes > MOST_CHUNK_BYTES) throw new TransferError("unreadable");
      const salt = toHex(head.subarray(0, SALT_END));
      if (toHex(head.subarray(SALT_END)) !== (await markOf(salt, key))) {
        throw new TransferError("otherKey");
      }
      const content = container.slice(HEAD_BYTES);
      await writeWhole(files, to, (part) =>
        transfers.decryptFile(
          { content, key, salt, chunkBytes, to: part },
          { signal, onProgress() {} },
        ),
      );
    },
  };
}
