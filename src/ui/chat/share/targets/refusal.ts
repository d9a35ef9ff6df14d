import { requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { mayWriteIn } from "@/groups/standing";
import { type ChatDetails, toChatDetails } from "@/wire/records/conversation";
import { friendProfileFrom, refusesFirstMessage } from "@/wire/records/friend";
import { isStrangerToPartner, limitsOf } from "../../pair/limits";
import { writingFactsOf } from "../../pair/writingFacts";
import { REFUSALS, writingAreaOf } from "../../pair/writingRules";
import { isLockedForMe } from "../../session/state";
import { nameOfTarget, type PersonTarget, type Target } from "./target";

/** Asks what the chat's footer would show if the chat were opened now. */
async function refusalBy({ chatId, friend }: PersonTarget) {
  const me = requireCurrentUser();
  const [row, stored] = await Promise.all([
    dbService.getConversationsbyId(chatId, me),
    dbService.getFriendByNumber(friend.userNumber, me),
  ]);
  const peer = { kind: "person", person: friendProfileFrom(stored ?? friend) } as const;
  const chat = toChatDetails(row ?? { chatId, creator: me });
  if (!row && refusesFirstMessage(peer.person)) return "SHARE_REFUSED_CONTACTS_ONLY";
  if (isLockedForMe({ chat, me })) return "SHARE_REFUSED_LOCKED";

  const standing = { me, peer, chat, isInFriendsSpam: chat.isInFriendsSpam };
  const written = isStrangerToPartner(standing)
    ? await dbService.getMessagesDataForUnknownQuon(chatId)
    : null;
  const facts = writingFactsOf({
    ...standing,
    limits: limitsOf(standing, written),
    isNoteToSelf: false,
    isSpamChat: chat.isSpam,
    editing: null,
    selection: null,
    pendingContact: null,
  });
  return REFUSALS[writingAreaOf(facts)];
}

/** For a group as it is now: a blank one has ended. */
export function refusalOfGroup(group: ChatDetails): string | null {
  if (!group.chatContainIDs.includes(requireCurrentUser())) return translateText("GROUP_GONE_LEFT");
  return mayWriteIn(group) ? null : translateText("ONLY_ADMINS_CAN_SEND_MESSAGE");
}

/** Why one more message can't go there, as a sentence; null when it can. */
export async function refusalOf(target: Target): Promise<string | null> {
  if (target.kind === "noteToSelf") return null;
  if (target.kind === "group") {
    // The group may have gone on without the person since it was offered.
    return refusalOfGroup(
      toChatDetails((await dbService.getConversationsbyId(target.chatId)) ?? {}),
    );
  }
  const refusal = await refusalBy(target);
  return refusal && translateText(refusal, nameOfTarget(target));
}

export function tellOfRefusals(refusals: readonly string[]): void {
  alertService.show(refusals.join("\n"), { title: translateText("SHARE_NOT_ALL_SENT") });
}

/**
 * The targets against which `reasonAgainst` finds nothing. The person is told why the others get
 * nothing.
 */
export async function takersAmong(
  targets: readonly Target[],
  reasonAgainst: (target: Target) => Promise<string | null> | string | undefined,
): Promise<Target[]> {
  const reasons = await Promise.all(targets.map(reasonAgainst));
  const refusals = reasons.flatMap((reason) => reason || []);
  if (refusals.length > 0) tellOfRefusals(refusals);
  return targets.filter((_, place) => !reasons[place]);
}
