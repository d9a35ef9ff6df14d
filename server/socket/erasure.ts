/*
 * Erases one-to-one chats on the server and tells devices to do the same. Each path first marks
 * the conversation deleted for an account and withdraws what still waits for its devices, then
 * sends a notice flagged as an erasure. The caller's side comes first; a partner's side follows
 * only if `reach` yields an audience.
 */
import { createChatID } from "@/wire/chatId";
import { EConvoType, EScoketEvents, ESocketChatConfigEvents } from "@/wire/enums";
import { type Audience, otherDevicesOf, ownDevicesOf, reach, type Sender } from "./gate";
import type { Hub } from "./hub";
import { envelopeOf, namedNotice, repeatOnOwnDevices } from "./messages";
import { CHAT_HISTORY } from "./rules";

/**
 * The deleted mark covers the whole account, but the withdrawal covers only the devices in
 * `audience`, which may leave out the one that asks.
 */
function dropChat({ store, post }: Hub, audience: Audience, chatId: string): void {
  store.conversations.updateMember(chatId, audience.account, { isDeleted: true });
  post.withdraw(audience, chatId, CHAT_HISTORY);
}

export function eraseForSelf(hub: Hub, caller: Sender, chatId: string): void {
  const { account } = caller;
  const ownDevices = otherDevicesOf(caller);
  // What waits for the erasing device itself it hasn't seen, so it wasn't meant.
  dropChat(hub, ownDevices, chatId);
  const type = EConvoType.DELETE_FOR_ME;
  const event = { type, from: account, to: account, conversation: { chatId } };
  const notice = namedNotice(hub, account, EScoketEvents.convoConfig, event);
  hub.post.notify(ownDevices, { ...notice, isErasure: true });
}

export function eraseForBoth(hub: Hub, caller: Sender, partner: string): void {
  const { account } = caller;
  const chatId = createChatID(account, partner);
  const conversation = { chatId };
  dropChat(hub, ownDevicesOf(caller), chatId);
  const update = { type: "deleteForEveryOne", conversation };
  repeatOnOwnDevices(hub, caller, update, { isErasure: true });
  const theirDevices = reach(hub.store, caller, partner, "erasure");
  // By now the caller's own side is erased and his devices are told, so an unreachable partner
  // doesn't hold that back.
  if (!theirDevices) return;

  dropChat(hub, theirDevices, chatId);
  const event = { type: EConvoType.DELETEFOREVEYONE, from: account, to: partner, conversation };
  const notice = namedNotice(hub, account, EScoketEvents.convoConfig, event);
  hub.post.notify(theirDevices, { ...notice, isErasure: true });
}

/** The reversed PIN: all of the caller's chats go, and with `friends` on their side too. */
export function eraseEverything(
  hub: Hub,
  caller: Sender,
  { friends, message }: { friends: string[]; message: { type: string; created: string } },
): void {
  const { account } = caller;
  // Goes through all stored conversations of the account, whether or not `friends` names the other
  // person.
  for (const { chatId } of hub.store.conversations.allOf(account)) {
    dropChat(hub, ownDevicesOf(caller), chatId);
  }
  repeatOnOwnDevices(hub, caller, { type: "reversePinTriggered" }, { isErasure: true });

  // A friend listed twice is told once: ["7", "7", "9"] gives two rounds. One who can't be reached
  // is skipped, and the rest still follow.
  for (const friend of new Set(friends)) {
    const theirDevices = reach(hub.store, caller, friend, "erasure");
    if (!theirDevices) continue;
    const envelope = envelopeOf(account, friend, message);
    const { conversationId } = envelope;
    dropChat(hub, theirDevices, conversationId);
    hub.post.notify(theirDevices, {
      event: EScoketEvents.chatConfig,
      payload: { ...envelope, type: ESocketChatConfigEvents.REVERSE_PIN_TRIGGERED },
      sender: account,
      conversationId,
      created: message.created,
      isErasure: true,
    });
  }
}
