import { EMsgTypes } from "@/wire/enums";
import type { MediaMetaData, MessageKey } from "@/wire/records/message";
import { currentAccount } from "../../engine/account";
import { orElse } from "../../engine/execute";
import { ALIVE, and, byKey, typeIn } from "../filter";
import { findMessage, setColumns } from "../rows";

const THUMBNAIL_FOLDER = "YarvoThumbs/";

async function extendMetaData(key: MessageKey, type: EMsgTypes, members: MediaMetaData) {
  const account = currentAccount();
  const message = await findMessage(and(byKey(account, key), typeIn([type])), { index: "byKey" });
  if (!message) return;
  const imageMetaData = { ...message.imageMetaData, ...members };
  await setColumns({ imageMetaData }, and(byKey(account, message), ALIVE));
}

/** Remembers the size at which the bubble draws a picture. */
export function updateImageMessageWidthHeightByCreated(
  key: MessageKey,
  { width, height }: { width: number; height: number },
): Promise<void> {
  const size = { smallWidth: width, smallHeight: height, isHeightWidhtUpdated: true };
  return orElse(extendMetaData(key, EMsgTypes.image, size), undefined);
}

/** A path outside the thumbnail folder is not kept. */
export async function updateVideoThumbnailPathByCreated(
  key: MessageKey,
  path: string,
): Promise<void> {
  const [, name] = path.split(THUMBNAIL_FOLDER);
  if (name) await extendMetaData(key, EMsgTypes.video, { thumbPath: THUMBNAIL_FOLDER + name });
}

export async function markMediaOpened(key: MessageKey): Promise<void> {
  const account = currentAccount();
  const message = await findMessage(byKey(account, key), { index: "byKey" });
  if (!message) return;
  const metaData = { ...message.metaData, mediaOpened: true };
  await setColumns({ metaData }, and(byKey(account, message), ALIVE));
}
