/** The lines of a group's chat that say who came, went or did what. Nobody sends them. */
import { requireCurrentUser } from "@/core/account";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import type { GroupEngine } from "@/messaging/engines";
import { EGroupTypes, EMsgSendTypes } from "@/wire/enums";
import type { MessageDraft } from "@/wire/records/message";
import { idOfNote } from "@/wire/time";

export interface Banner {
  type: EGroupTypes;
  chatId: string;
  /** Who did it. */
  user: string;
  /** To whom. */
  receiver: string;
  /** Who did it, where `user` has only written the message by which the line is known. */
  actor?: string;
  /**
   * When the message was created that tells of it, so that the line stands in its place and only
   * once.
   */
  created?: string | undefined;
  time?: string | undefined;
}

function bannerRow(banner: Banner): MessageDraft {
  const { type, chatId, user, receiver, actor = user, created, time } = banner;
  const moment = created || String(getUniqueMessageTime());
  return {
    conversationId: chatId,
    created: created || idOfNote(moment),
    time: time || moment,
    type,
    messageType: EMsgSendTypes.normal,
    content: "",
    user,
    metaData: receiver ? { sender: actor, receiver } : {},
    isMine: true,
    isMsgSent: true,
  };
}

export async function storeBanners(banners: readonly Banner[], account: string): Promise<void> {
  if (banners.length > 0) await dbService.addMessages(banners.map(bannerRow), { account });
}

/** One line for each of several people whom one message names. */
export function bannersFor(
  banner: Omit<Banner, "receiver">,
  receivers: readonly string[],
): Banner[] {
  const later = (moment: string | undefined, index: number) =>
    moment && String(Number(moment) + index);
  return receivers.map((receiver, index) => ({
    ...banner,
    receiver,
    created: later(banner.created, index),
    time: later(banner.time, index),
  }));
}

/** The question whether one wants to be an admin, once it has been answered. */
export async function removeAdminOffer(groupId: string, account: string): Promise<void> {
  await dbService.deleteMessageByType(EGroupTypes.INVITE_USER_AS_ADMIN, groupId);
  await dbService.setLastMessageOnMessageDelete(groupId, account);
}

type BannerInput = Parameters<GroupEngine["addGroupBannerMessagesToDB"]>[0];

export async function addGroupBannerMessagesToDB(banner: BannerInput): Promise<true> {
  const created = banner.created ?? undefined;
  await storeBanners([{ ...banner, created }], requireCurrentUser());
  return true;
}
