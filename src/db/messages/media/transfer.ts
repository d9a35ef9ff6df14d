import { EMsgTypes } from "@/wire/enums";
import { hasTrait, typesWith } from "@/wire/messageTypes";
import {
  type MessageDraft,
  type MessageKey,
  type MessageRecord,
  visualContentOf,
} from "@/wire/records/message";
import { currentAccount } from "../../engine/account";
import { writeAll } from "../../engine/execute";
import { DOWNLOAD_INTERRUPTED, NOT_DOWNLOADED } from "../../schema/tables/messageIndexes";
import { storedContent, storedVisual } from "../content";
import {
  ALIVE,
  and,
  byKey,
  HAS_CONTENT,
  ifFleeting,
  ofAccount,
  oneOf,
  typeHas,
  typeIn,
  where,
} from "../filter";
import {
  jsonColumn,
  listMessages,
  setColumns,
  setColumnsQuietly,
  setStatement,
  setVisualStatement,
} from "../rows";

const DONE = 100;

type Download = MessageKey &
  Pick<MessageDraft, "type" | "content" | "isMediaDownloaded" | "mediaProgress">;

/** Stores the outcome of a download, with the button of an announcement if it has one. */
export async function updateMarketingMessageContent(download: Download): Promise<void> {
  const { type, content, isMediaDownloaded = false, mediaProgress = 0 } = download;
  if (hasTrait(type, "captioned") && content === "")
    throw new Error(`The content of a ${type} needs a path`);
  const stored = hasTrait(type, "captioned")
    ? storedVisual(content, { withButton: true })
    : storedContent(download);
  await setColumns(
    { content: stored, isMediaDownloaded, mediaProgress },
    and(byKey(currentAccount(), download), ALIVE),
  );
}

export const updateMediaMessagebyCreated = updateMarketingMessageContent;

export type DownloadState = Partial<
  Pick<
    MessageRecord,
    | "content"
    | "mediaProgress"
    | `isMedia${"Downloading" | "DownloadFailed" | "Available" | "Downloaded" | "Decrypted"}`
  >
> & { originalMediaPath?: string };

/** Stores a step of a received file's transfer, and leaves the rest of the row as it is, its caption too. */
export async function updateDownload(
  row: MessageRecord,
  { content, originalMediaPath, ...flags }: DownloadState,
  account: string,
): Promise<void> {
  const living = and(byKey(account, row), ALIVE, ifFleeting(row));
  const stored = content && storedContent({ ...row, content });
  const visual = stored && hasTrait(row.type, "captioned") && visualContentOf(stored);
  const values = {
    ...flags,
    content: visual ? undefined : stored,
    imageMetaData: originalMediaPath && jsonColumn({ ...row.imageMetaData, originalMediaPath }),
  };
  // In one statement: the backup's journal leaves out one that sets nothing but how far a file has come.
  await writeAll([
    visual ? setVisualStatement("path", visual.path, living, values) : setStatement(values, living),
  ]);
}

/** Leaves `isMediaUploaded` alone: a message whose file was up once may have left, whatever becomes of the next upload. */
export function updateUploadingMediaMessageStatusByCreated(
  key: MessageKey,
  {
    isMediaUploadingFailed,
    mediaProgress,
  }: Pick<MessageRecord, "isMediaUploadingFailed" | "mediaProgress">,
): Promise<void> {
  const status = { isMediaUploadingFailed, mediaProgress };
  return setColumns(status, byKey(currentAccount(), key));
}

export function uploadMediaDone(key: MessageKey): Promise<void> {
  const done = { isMediaUploaded: true, isMediaUploadingFailed: false, mediaProgress: DONE };
  return setColumnsQuietly(done, byKey(currentAccount(), key));
}

/** Lets the downloads that a lost connection cut short start from the beginning. */
export function getNotDownloadedMediaMessages(): Promise<void> {
  const account = currentAccount();
  const incoming = and(
    ofAccount(account),
    where("user <> ?", account),
    "isMediaDownloaded IS NOT 1",
  );
  return setColumnsQuietly(
    { mediaProgress: 0 },
    and(incoming, DOWNLOAD_INTERRUPTED),
    "interrupted",
  );
}

/** At a start nothing is downloading, so this clears the flag in every account. */
export function resetMediaDownloadingStatus(): Promise<void> {
  const running = and("isMediaDownloading = 1", typeHas("oneFile"));
  return setColumnsQuietly({ isMediaDownloading: false, mediaProgress: 0 }, running, "downloading");
}

/** What downloads by itself: the media of the listed senders, and anybody's stickers. */
export async function getNotDownloadedMediaMessagesForSpecialNumbers(
  senders: readonly string[],
): Promise<MessageRecord[] | null> {
  const listed = oneOf("user", senders);
  const waiting = and(
    ofAccount(currentAccount()),
    typeIn([...typesWith("oneFile"), EMsgTypes.sticker]),
    `${NOT_DOWNLOADED} AND isDeleted IS NOT 1`,
    HAS_CONTENT,
    where(`(type = '${EMsgTypes.sticker}' OR ${listed.sql})`, ...listed.params),
  );
  const messages = await listMessages(waiting, { index: "notDownloaded" });
  return messages.length > 0 ? messages : null;
}

export function updateVemmoMetaByCreated(key: MessageKey, vemmoMeta: string): Promise<void> {
  return setColumns({ vemmoMeta }, and(byKey(currentAccount(), key), ALIVE));
}
