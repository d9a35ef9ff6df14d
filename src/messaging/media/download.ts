/** A received file is fetched, and then opened. Each step ends on the row, so a kill may fall between. */
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { createKeyedQueue, createSharedRuns } from "@/core/async/serial";
import { inBackground, tolerate, writeLogToFile } from "@/core/debugLog";
import { isSpecialNumber } from "@/core/helpers/people";
import { makeDrawable, PHOTO } from "@/core/media/drawable";
import { resolveMediaPath } from "@/core/media/mediaPaths";
import { beginStage, reportTransfer } from "@/core/media/progress";
import { startBackgroundTask, stopBackgroundTask } from "@/core/media/transfers";
import { isSocketConnected, untilConnected } from "@/core/state/socket";
import { dbService } from "@/db";
import type { DownloadState } from "@/db/messages/media/transfer";
import { device } from "@/device";
import { isDiskFull, UnreadableMediaError } from "@/device/errors";
import {
  type CipherJob,
  type DownloadJob,
  type Following,
  isLineFailure,
  isTransferError,
  TransferError,
} from "@/device/transfer/types";
import { commitAndTell } from "@/transport";
import { isOneToOne } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { type MessageKey, type MessageRecord, mediaPathsOf } from "@/wire/records/message";
import { onErased, readLiving } from "../files/erasure";
import {
  contentWith,
  endingOf,
  isOnPhone,
  type LooseFiles,
  readLocal,
  withLooseFiles,
} from "../files/localFiles";
import { onSignedOut } from "../friends/store";
import { emitRemoveUserFromPendingDownloads } from "../send/toGroups";
import { GONE, isAddress, mediaStateOf } from ".";
import { locate } from "./address";
import { unpackAlbum } from "./album";
import { openInCompanion } from "./companion";
import { getCandidateMediaKeys } from "./keys";
import { releaseOnServer } from "./release";
import { renewMediaSessionIfDue } from "./session";

interface Step {
  row: MessageRecord;
  account: string;
  signal: AbortSignal;
  loose: LooseFiles;
  /** Ends the step if the account's session is over, which `signal` may hear of a little later. */
  assertSession: () => void;
}

const STATES = {
  fetching: { isMediaDownloading: true, isMediaDownloadFailed: false },
  /** The session ended first, so the file comes by itself once the account is back. */
  interrupted: { isMediaDownloading: false, mediaProgress: 0 },
  failed: { isMediaDownloading: false, isMediaDownloadFailed: true, mediaProgress: 0 },
  gone: GONE,
  fetched: {
    isMediaDownloading: false,
    isMediaAvailable: true,
    isMediaDownloaded: false,
    isMediaDecrypted: false,
    mediaProgress: 100,
  },
  opened: { isMediaDownloaded: true, isMediaDecrypted: true, mediaProgress: 100 },
} satisfies Record<string, DownloadState>;

const inTurn = createKeyedQueue();

async function requireLiving(key: MessageKey, account: string): Promise<MessageRecord> {
  const row = await readLiving(key, account);
  if (!row) throw new TransferError("missing");
  return row;
}

/**
 * Runs one step of a message at a time, and ends it when the message is erased. `perform` gives the
 * row as it left it.
 */
function stepOf(perform: (step: Step) => Promise<MessageRecord>) {
  const running = createSharedRuns<MessageRecord>();
  async function run(key: MessageKey, account: string): Promise<MessageRecord> {
    const row = await requireLiving(key, account);
    const ending = new AbortController();
    const { signal } = ending;
    const stopWatching = onErased(row, account, () => ending.abort(new TransferError("missing")));
    const endSession = () => ending.abort(new TransferError("broken"));
    const unfollowSession = onSignedOut(account, endSession);
    function assertSession(): void {
      if (currentUserNumber() !== account) endSession();
      signal.throwIfAborted();
    }
    startBackgroundTask();
    try {
      return await withLooseFiles(row.type, (loose) =>
        perform({ row, account, signal, loose, assertSession }),
      );
    } finally {
      stopBackgroundTask();
      unfollowSession();
      stopWatching();
      reportTransfer(row, undefined);
    }
  }
  return async (key: MessageKey) => {
    const account = requireCurrentUser();
    const id = `${account}:${key.conversationId}:${key.user}:${key.created}`;
    return running(id, () => inTurn(id, () => run(key, account)));
  };
}

/** In one commit the row names `paths` in place of its old files, and `tell` is stored. */
async function handOver(
  step: Step,
  paths: string[],
  state: DownloadState,
  tell: () => void,
): Promise<MessageRecord> {
  const { account, loose } = step;
  // Read again, since the caption may have been edited.
  const row = await requireLiving(step.row, account);
  const replaced = mediaPathsOf(row).flatMap((path) => resolveMediaPath(path) ?? []);
  const content = contentWith(row, paths);
  step.assertSession();
  await commitAndTell(
    () =>
      Promise.all([
        dbService.updateDownload(row, { ...state, content }, account),
        loose.keep(paths),
        ...replaced.map(loose.release),
      ]),
    tell,
  );
  const changed = await readLiving(row, account);
  if (changed) return changed;
  // If the message was erased between the read and the write, these files are still there.
  await Promise.all(paths.map(loose.release));
  throw new TransferError("missing");
}

function stateAfter(error: unknown, { row, signal }: Step): DownloadState {
  if (signal.aborted) return STATES.interrupted;
  // An official account's file is asked for again at the next connection, whatever the answer was.
  const isGone = isTransferError(error, "gone") && !isSpecialNumber(row.user);
  return isGone ? STATES.gone : STATES.failed;
}

/** A lost line is no failure of the file's. Once there is another, it begins anew. */
async function download(job: DownloadJob, following: Following): Promise<void> {
  const { signal } = following;
  while (true) {
    try {
      return await device.transfers.downloadFile(job, following);
    } catch (error) {
      // Half a file has taken the last of the space, without which no failure can be noted.
      if (isDiskFull(error)) await tolerate("Making room", device.files.remove(job.to));
      if (signal.aborted || !isLineFailure(error) || isSocketConnected()) throw error;
    }
    stopBackgroundTask();
    await untilConnected(signal);
    startBackgroundTask();
  }
}

/** An announcement goes to everybody, so its file isn't encrypted, and the server keeps it. */
async function fetchOfficialFile(step: Step, address: string): Promise<MessageRecord> {
  const { row, signal, loose } = step;
  const onProgress = beginStage(row, "downloading");
  const { url } = locate(address) ?? {};
  if (!url) throw new TransferError("gone");
  const to = await loose.name(endingOf(row));
  await download({ url, to, hasFailed: row.isMediaDownloadFailed }, { signal, onProgress });
  return handOver(step, [to], STATES.opened, () => {});
}

async function fetchSealedFile(step: Step, originalMediaPath: string): Promise<MessageRecord> {
  const { row, account, signal, loose } = step;
  const onProgress = beginStage(row, "downloading");
  device.transfers.getReady();
  const { url } = locate(originalMediaPath) ?? {};
  if (!url) throw new TransferError("gone");
  const [to] = await Promise.all([
    loose.name(row.type === EMsgTypes.vemmoMediaFile ? endingOf(row) : "sealed"),
    dbService.updateDownload(row, STATES.fetching, account),
    renewMediaSessionIfDue(),
  ]);
  await download({ url, to, hasFailed: row.isMediaDownloadFailed }, { signal, onProgress });
  return handOver(step, [to], { ...STATES.fetched, originalMediaPath }, () => {
    if (!isOneToOne(row.conversationId)) emitRemoveUserFromPendingDownloads(row);
  });
}

async function fetchFile(step: Step): Promise<MessageRecord> {
  const { row, account } = step;
  const [named = ""] = mediaPathsOf(row);
  if (await isOnPhone(resolveMediaPath(named))) return row;
  // A file that has vanished from the phone is fetched again, while the server has it.
  const address = isAddress(named) ? named : (row.imageMetaData.originalMediaPath ?? "");
  // A restore may still owe what was sent from an earlier phone, and passes over what counts as gone.
  if (row.isMine && !address) throw new TransferError("missing");
  try {
    return await (isSpecialNumber(row.user) ? fetchOfficialFile : fetchSealedFile)(step, address);
  } catch (error) {
    writeLogToFile(`file_download_failed: messageId: ${row.created} response: ${String(error)}`);
    const marked = dbService.updateDownload(row, stateAfter(error, step), account);
    await tolerate("Marking a failed download", marked);
    throw error;
  }
}

async function decryptFileWithAnyKey(
  keys: readonly string[],
  job: Omit<CipherJob, "key">,
  following: Following,
): Promise<void> {
  for (const key of keys) {
    try {
      return await device.transfers.decryptFile({ ...job, key }, following);
    } catch (error) {
      if (!isTransferError(error, "unreadable")) throw error;
    }
  }
  throw new TransferError("unreadable");
}

async function asDrawable(picture: Blob): Promise<Blob> {
  try {
    return await makeDrawable(picture, PHOTO);
  } catch (cause) {
    if (!(cause instanceof UnreadableMediaError)) throw cause;
    throw new TransferError("unreadable", { cause });
  }
}

/** Resolves with the paths of the readable files. */
async function decrypt({ row, account, signal, loose }: Step): Promise<string[]> {
  const { salt } = locate(row.imageMetaData.originalMediaPath ?? "") ?? {};
  if (!salt) throw new TransferError("unreadable");
  const following = { signal, onProgress: beginStage(row, "decrypting") };
  const [content, keys, to] = await Promise.all([
    readLocal(mediaPathsOf(row)[0] ?? ""),
    getCandidateMediaKeys(row, account),
    loose.name(endingOf(row)),
  ]);
  await decryptFileWithAnyKey(keys, { content, salt, to }, following).catch((error: unknown) => {
    // An erasure may take the file away while it is being read.
    signal.throwIfAborted();
    writeLogToFile(`file_decrypt_failed: messageId: ${row.created} response: ${String(error)}`);
    throw error;
  });
  const decrypted = await device.files.read(to);
  if (row.type === EMsgTypes.image) {
    const picture = await asDrawable(decrypted);
    if (picture !== decrypted) await device.files.write(to, picture);
  }
  if (row.type !== EMsgTypes.multiImages) return [to];

  const paths: string[] = [];
  for (const picture of await unpackAlbum(decrypted)) {
    const path = await loose.name(endingOf(row));
    await device.files.write(path, await asDrawable(picture));
    paths.push(path);
  }
  return paths;
}

async function openFile(step: Step): Promise<MessageRecord> {
  const { row, account } = step;
  const state = mediaStateOf(row);
  if (state !== "fetched" && state !== "ready") {
    throw new TransferError(state === "gone" ? "gone" : "missing");
  }
  const release = () => releaseOnServer(row);
  if (row.type === EMsgTypes.vemmoMediaFile) {
    const { content } = row;
    const markOpened = () => dbService.updateDownload(row, { ...STATES.opened, content }, account);
    if (state === "fetched") await commitAndTell(markOpened, release);
    inBackground("Opening the companion app", openInCompanion(row, account));
    return requireLiving(row, account);
  }
  if (state === "ready") return row;
  return handOver(step, await decrypt(step), STATES.opened, release);
}

const fetchStep = stepOf(fetchFile);

export function onDownload(key: MessageKey): Promise<MessageRecord> {
  device.transfers.getReady();
  return fetchStep(key);
}
export const onDecrypt = stepOf(openFile);
