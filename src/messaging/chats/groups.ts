/** Stores groups as the server describes them, with their pictures. */
import { requireCurrentUser } from "@/core/account";
import { EListners } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { uuidv4 } from "@/core/helpers/random";
import { makeDrawable, PORTRAIT } from "@/core/media/drawable";
import { deleteLocalFilesWithoutAddingGarbage } from "@/core/media/mediaFiles";
import { pathFinder } from "@/core/media/mediaPaths";
import { fetchWhole } from "@/core/server/fetchWhole";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { device } from "@/device";
import { EGroupTypes } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { numberFrom, textFrom, userNumbersFrom } from "@/wire/fields";
import { isForeignPage } from "@/wire/foreignPage";
import { type ConversationInput, toConversation, usersOf } from "@/wire/records/conversation";
import { groupEngine } from "../engines";

const PICTURE_DEADLINE_MS = 30_000;

/** A group as the server describes it. */
export type ServerGroup = ConversationInput & {
  groupImage?: unknown;
  createdDate?: unknown;
  lastUpdate?: unknown;
};

/** Milliseconds, of a number or a date text; 0 when it is neither. */
function timeOf(value: unknown): number {
  return numberFrom(value) || Date.parse(textFrom(value)) || 0;
}

/** Resolves the name of the copy in the media folder. */
export async function downloadDirectImage(url: string): Promise<string> {
  if (!/^https?:\/\//.test(url)) throw new Error("A picture's address must be a web address");
  const response = await fetchWhole(url, PICTURE_DEADLINE_MS);
  if (isForeignPage(response)) throw new ExpectedError("Somebody else answered for the picture");
  if (!response.ok)
    throw new ExpectedError(`The picture was refused with status ${response.status}`);
  const picture = await makeDrawable(response.body, PORTRAIT);
  const name = `${uuidv4()}.jpg`;
  await device.files.write(pathFinder(name), picture);
  return name;
}

/**
 * Of two copies of one picture, the later one stays. A picture that has been replaced or taken away
 * meanwhile comes too late.
 */
export async function downloadGroupImageAndUpdateToDb(group: ServerGroup): Promise<void> {
  const account = requireCurrentUser();
  const chatId = textFrom(group.chatId);
  const address = textFrom(group.groupImage);
  const thumbLocalUrl = await downloadDirectImage(address);
  const stored = await dbService.getConversationsbyId(chatId, account);
  if (stored?.imageUrl !== address) return deleteLocalFilesWithoutAddingGarbage(thumbLocalUrl);
  const previous = stored.thumbLocalUrl;
  // Fields that name the chat would bring back one that is just being deleted.
  await dbService.updateConversationsbyId(chatId, { thumbLocalUrl }, account);
  emitLocalEvent(EListners.updateGroupinfoOnChatScreen);
  if (previous) await deleteLocalFilesWithoutAddingGarbage(previous);
}

export function fetchPicture(chatId: string, groupImage: string): void {
  const fetched = downloadGroupImageAndUpdateToDb({ chatId, groupImage });
  inBackground("Fetching a group's picture", fetched);
}

/** Stores a group that this device sees for the first time. */
export async function createFirstGroup(described: ServerGroup): Promise<void> {
  const account = requireCurrentUser();
  const createdAt = timeOf(described.createdDate);
  const isAsking = userNumbersFrom(described.pendingRequests).includes(account);
  // Whoever asks to join isn't told when something was last written there.
  const updated = !isAsking && (described.updated || timeOf(described.lastUpdate) || createdAt);
  const { groupImage } = described;
  const group = toConversation({
    ...described,
    ...(groupImage ? { imageUrl: textFrom(groupImage) } : {}),
    updated: updated || getAccurateTime(),
  });
  await dbService.addConversation(group, false, account);

  const { chatId } = group;
  if (groupImage) fetchPicture(chatId, textFrom(groupImage));
  groupEngine.tell("Fetching a group's members", (groups) => groups.getGroupMembersDetail(group));
  const [inviter] = group.admin;
  if (!inviter || usersOf(group).includes(account)) return;
  const banner = {
    chatId,
    type: EGroupTypes.REQUEST_TO_JOIN_GROUP,
    user: inviter,
    created: createdAt ? String(createdAt) : null,
    receiver: account,
  };
  groupEngine.tell("Storing a group's banner", (groups) =>
    groups.addGroupBannerMessagesToDB(banner),
  );
}
