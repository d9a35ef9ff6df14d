/** What a preview offers, by whom it is for. */

import { isViewOnceSupportedByAppVersion } from "@/messaging/send/viewOnce";
import { chatOfGroups, createChatID, partnerInChat } from "@/wire/chatId";
import type { FriendProfile } from "@/wire/records/friend";
import { isVersionAtLeast } from "@/wire/version";

const CAPTIONS_SINCE = "4.2.1";
const QUALITY_CHOICE_SINCE = "4.2.7";

export type Recipients =
  | { kind: "person"; name: string; user: Pick<FriendProfile, "userNumber" | "appVersion"> }
  | { kind: "group"; name: string }
  | { kind: "chats"; selectedItems: readonly string[]; selectedContactNames: readonly string[] };

/** What the server has switched on for this account. */
export interface Features {
  viewOnce: boolean;
  groupTimer: boolean;
  allowMediaDownload: boolean;
}

export interface Offer {
  /** "tooOld": the recipient's app is. "unknown": that must be asked first. */
  viewOnce: "no" | "yes" | "tooOld" | "unknown";
  timers: boolean;
  caption: boolean;
  quality: boolean;
  /** The chat whose stored choice the allow-download switch shows. None without a switch. */
  downloadChoiceOf: string | undefined;
}

const NOTE_TO_SELF: Offer = {
  viewOnce: "no",
  timers: false,
  caption: true,
  quality: false,
  downloadChoiceOf: undefined,
};

export function isNoteToSelf(to: Recipients, me: string): boolean {
  return to.kind === "person" && to.user.userNumber === me;
}

function widestOffer(to: Recipients, me: string, hasGroupTimer: boolean): Offer {
  // Groups and shares have one stored choice between them.
  const common = { caption: true, downloadChoiceOf: chatOfGroups(me) };
  if (to.kind === "group") {
    return { ...common, viewOnce: "yes", timers: hasGroupTimer, quality: false };
  }
  if (to.kind === "chats") {
    const [first = "", ...others] = to.selectedItems;
    const partner = partnerInChat(first, me);
    const isOneOther = others.length === 0 && partner !== me;
    const timers = isOneOther && partner !== undefined;
    return { ...common, viewOnce: isOneOther ? "unknown" : "no", timers, quality: true };
  }
  const { userNumber, appVersion } = to.user;
  return {
    viewOnce: isViewOnceSupportedByAppVersion(appVersion) ? "yes" : "tooOld",
    timers: true,
    caption: isVersionAtLeast(appVersion, CAPTIONS_SINCE),
    quality: !appVersion || isVersionAtLeast(appVersion, QUALITY_CHOICE_SINCE),
    downloadChoiceOf: createChatID(me, userNumber),
  };
}

export function offerFor(to: Recipients, me: string, features: Features): Offer {
  if (isNoteToSelf(to, me)) return NOTE_TO_SELF;
  const offer = widestOffer(to, me, features.groupTimer);
  return {
    ...offer,
    viewOnce: features.viewOnce ? offer.viewOnce : "no",
    downloadChoiceOf: features.allowMediaDownload ? offer.downloadChoiceOf : undefined,
  };
}
