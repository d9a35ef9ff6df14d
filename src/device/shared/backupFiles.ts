/*
 * Uploads, downloads, deletes and lists backup objects, and turns failed requests into replies
 * that callers can tell apart. Upload, deletion and listing go through `ask`, which judges the
 * response's status; a download goes through `transfers`, which writes straight to a path. Errors
 * thrown on either way are named by `failureOf`.
 */
import { isForeignPage } from "@/wire/foreignPage";
import { isRecord, listFrom, recordFrom } from "@/wire/json";
import { objectAddress, objectHeaders, objectListAddress } from "@/wire/objects";
import type { BackupFiles, ObjectFailure, ObjectPlace, ObjectReply } from "../backupTypes";
import { isDiskFull } from "../errors";
import { createContainers } from "../transfer/containers";
import {
  type Following,
  isTransferError,
  type TransferFailure,
  type Transfers,
} from "../transfer/types";
import type { Files } from "../types";

/**
 * A status not listed is passed on as text: 500 becomes "status 500".
 */
const REFUSALS: Record<number, ObjectFailure> = {
  401: "access denied",
  403: "access denied",
  413: "too large",
  507: "quota",
};

/**
 * Transfer failures not listed here end as "no connection", except "gone", which a download
 * reports as missing.
 */
const BROKEN: Partial<Record<TransferFailure, ObjectFailure>> = {
  refused: "access denied",
  stalled: "timed out",
};

/**
 * Entries without a text `key` are dropped, since `flatMap` flattens `[]` to nothing: `{ keys: [{
 * key: "a" }, { size: 1 }] }` gives `["a"]`.
 */
const keysIn = (list: unknown): string[] =>
  listFrom(recordFrom(list).keys).flatMap((object) =>
    isRecord(object) && typeof object.key === "string" ? object.key : [],
  );

/**
 * The order counts: once the caller has aborted, whatever error follows is a result of that and
 * reads as "stopped". The last line is also the catch-all, for a failed `fetch` or an answer that
 * isn't JSON.
 */
function failureOf(error: unknown, signal: AbortSignal): ObjectFailure {
  if (signal.aborted) return "stopped";
  if (isDiskFull(error)) return "disk full";
  if (error instanceof Error && error.name === "NotFoundError") return "no file";
  return (isTransferError(error) && BROKEN[error.reason]) || "no connection";
}

const addressOf = ({ server, bucketName, key }: ObjectPlace) =>
  objectAddress(server, bucketName, key);

export function createBackupFiles(files: Files, transfers: Transfers): BackupFiles {
  /** `read` gives the answer's data. */
  async function ask<Data>(
    url: string,
    place: ObjectPlace,
    request: RequestInit & { signal: AbortSignal },
    read: (response: Response) => Promise<Data>,
  ): Promise<ObjectReply<Data>> {
    try {
      // Inside the `try`, so that headers that can't be made also give a failed reply.
      const headers = objectHeaders(place);
      const response = await fetch(url, {
        ...request,
        headers,
        cache: "no-store",
        redirect: "error",
      });
      const { ok, status } = response;
      // Only these statuses could mislead, as success or as a missing object; the others are
      // failures anyway.
      if ((ok || status === 404) && isForeignPage(response)) {
        return { status: "failed", data: "no connection" };
      }
      if (status === 404) return { status: "missing" };
      // Awaited here, so that a body that breaks off while being read lands in the `catch` below.
      if (ok) return { status: "ok", data: await read(response) };
      return { status: "failed", data: REFUSALS[status] ?? `status ${status}` };
    } catch (error) {
      return { status: "failed", data: failureOf(error, request.signal) };
    }
  }

  // For answers whose body doesn't matter: cancelling lets go of it unread. `body` is null when
  // there is none.
  const nothing = async ({ body }: Response) => void (await body?.cancel());

  async function write(
    path: string,
    work: (following: Following) => Promise<void>,
    signal: AbortSignal,
  ) {
    try {
      await work({ signal, onProgress() {} });
    } catch (error) {
      // A failed download may leave part of a file, which must not be taken for a whole backup.
      // The error goes on to the caller, which names it.
      await files.remove(path);
      throw error;
    }
  }

  return {
    async uploadBackupFile(path, to, signal) {
      try {
        // `ask` answers its own errors; the outer `try` is for this read, as when the file isn't
        // there.
        const body = await files.read(path);
        return await ask(addressOf(to), to, { method: "PUT", body, signal }, nothing);
      } catch (error) {
        return { status: "failed", data: failureOf(error, signal) };
      }
    },

    async downloadBackupFile(from, path, signal) {
      const job = { url: addressOf(from), headers: objectHeaders(from), to: path };
      try {
        await write(path, (following) => transfers.downloadFile(job, following), signal);
        return { status: "ok", data: path };
      } catch (error) {
        // Asked first, because `failureOf` would turn "gone" into "no connection".
        if (isTransferError(error, "gone")) return { status: "missing" };
        return { status: "failed", data: failureOf(error, signal) };
      }
    },

    deleteBackupObject: (place, signal) =>
      ask(addressOf(place), place, { method: "DELETE", signal }, nothing),

    listBackupObjects(place, signal) {
      const { server, bucketName, key } = place;
      return ask(objectListAddress(server, bucketName, key), place, { signal }, async (response) =>
        keysIn(await response.json()),
      );
    },

    ...createContainers(files, transfers),
  };
}
