/*
 * Asks the server about a link that invites to a group, then stores the group and opens its chat,
 * or tells the person why that can't be. Control runs from the exported function over the socket
 * to the reply, and from there to the database and the screen. The account is compared with the
 * one at the start after waits, so that a late answer neither writes into another account nor
 * speaks to its user.
 */
import { isExpired, refusalIn } from "@/api/errors";
import { failureText } from "@/api/refusalText";
import { alertFailure } from "@/api/tellFailure";
import { alertService } from "@/core/alerts";
import { isConcealing, whenChatsMayShow } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { logFailure } from "@/core/debugLog";
import { watchChatInFront } from "@/core/state/chatInFront";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { groupFieldsFrom } from "@/messaging/control/chats/initialMerge";
import { InitSocket, socketService } from "@/transport";
import { isOneToOne } from "@/wire/chatId";
import { EGroupEvents } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { isAccepted } from "@/wire/socket/replies";
import { openQuickGroupChat } from "../chat/opening";
import { refuseBehindDecoy } from "./behindDecoy";
import { noteFollowed } from "./invited";

/**
 * A chat that is already stored stays as it is, so following the same link twice neither doubles
 * nor resets it.
 */
async function storeGroup(chatId: string, group: Record<string, unknown>): Promise<void> {
  const isSameAccount = watchAccount();
  if ((await dbService.getConversationsbyId(chatId)) || !isSameAccount()) return;
  await dbService.addConversation({
    ...groupFieldsFrom({ ...group, chatId }),
    updated: getAccurateTime(),
  });
}

async function followGroupLinkReply(reply: unknown, isWanted: () => boolean): Promise<void> {
  const { statusCode, data } = recordFrom(reply);
  const group = recordFrom(data);
  const chatId = textFrom(group.groupId);
  // Acceptance alone isn't enough: without an id, or with that of a one-to-one chat, the reply is
  // handled as a refusal below.
  if (isAccepted(reply) && chatId && !isOneToOne(chatId)) {
    await storeGroup(chatId, group);
    // If the person has gone on, the group waits among the chats.
    if (isWanted()) await openQuickGroupChat(chatId, { isFromInviteLink: true });
  } else if (statusCode === "group_full") {
    alertService.show(translateText("GROUP_LIMIT_REACHED", textFrom(group.groupName)));
  } else {
    const refusal = refusalIn(reply);
    alertService.show(isExpired(refusal) ? translateText("LINK_EXPIRED") : failureText(refusal));
  }
}

/** Opens the group that the link invites to, or says why not. Never rejects. */
export async function checkGroupLinkValidOrNot(
  inviteLink: string,
  isWanted = watchChatInFront(),
): Promise<void> {
  if (isConcealing()) {
    return refuseBehindDecoy((error) =>
      error
        ? alertFailure("Resolving a group link", error)
        : alertService.show(translateText("LINK_EXPIRED")),
    );
  }
  // Must be taken before the first wait, or a change of account during the connecting would go
  // unnoticed.
  const isSameAccount = watchAccount();
  try {
    // Links are followed right after unlocking, when the socket is still connecting.
    await InitSocket();
    const reply = await socketService.askServer(EGroupEvents.CHECK_GROUP_INVITE_LINK, {
      inviteLink,
    });
    // The lock may have closed while the server was answering. The account is checked after this
    // wait, not before it, since it can change during the wait too.
    await whenChatsMayShow();
    if (!isSameAccount()) return;
    // Reached only with an answer for the same account; otherwise the remembered invitation is
    // left alone.
    noteFollowed(isAccepted(reply) ? undefined : refusalIn(reply));
    await followGroupLinkReply(reply, isWanted);
  } catch (error) {
    await whenChatsMayShow();
    // After a change of account the failure is only logged, as the person now here didn't follow
    // this link.
    if (isSameAccount()) alertFailure("Resolving a group link", error);
    else logFailure("Resolving a group link", error);
  }
}
