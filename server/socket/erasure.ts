import { createChatID } from "@/wire/chatId";
import { EConvoType, EScoketEvents, ESocketChatConfigEvents } from "@/wire/enums";
import type { Claim } from "../security/guard";
import { areAcquainted } from "./friendLists";
import type { Hub } from "./hub";
import { envelopeOf, namedNotice, repeatOnOwnDevices } from "./messages";
import { type Audience, otherDevicesOf } from "./post";
import { CHAT_HISTORY } from "./rules";

function dropChat({ store, post }: Hub, audience: Audience, chatId: string): void {
  store.conversations.updateMember(chatId, audience.account, { isDeleted: true });
  post.withdraw(audience, chatId, CHAT_HISTORY);
}

/** Whoever has blocked someone keeps what that person wrote. */
const mayEraseFor = ({ store }: Hub, account: string, partner: string) =>
  areAcquainted(store, account, partner) && !store.contacts.between(partner, account).isBlocked;

export function eraseForSelf(hub: Hub, caller: Claim, chatId: string): void {
  const { account } = caller;
  const ownDevices = otherDevicesOf(caller);
  // What waits for the erasing device itself it hasn't seen, so it wasn't meant.
  dropChat(hub, ownDevices, chatId);
  const type = EConvoType.DELETE_FOR_ME;
  const event = { type, from: account, to: account, conversation: { chatId } };
  const notice = namedNotice(hub, account, EScoketEvents.convoConfig, event);
  hub.post.notify(ownDevices, { ...notice, isErasure: true });
}

export function eraseForBoth(hub: Hub, caller: Claim, partner: string): void {
  const { account } = caller;
  const chatId = createChatID(account, partner);
  const conversation = { chatId };
  dropChat(hub, { account }, chatId);
  const update = { type: "deleteForEveryOne", conversation };
  repeatOnOwnDevices(hub, caller, update, { isErasure: true });
  if (!mayEraseFor(hub, account, partner)) return;

  dropChat(hub, { account: partner }, chatId);
  const event = { type: EConvoType.DELETEFOREVEYONE, from: account, to: partner, conversation };
  const notice = namedNotice(hub, account, EScoketEvents.convoConfig, event);
  hub.post.notify({ account: partner }, { ...notice, isErasure: true });
}

/** The reversed PIN: all of the caller's chats go, and with `friends` on their side too. */
export function eraseEverything(
  hub: Hub,
  caller: Claim,
  { friends, message }: { friends: string[]; message: { type: string; created: string } },
): void {
  const { account } = caller;
  for (const { chatId } of hub.store.conversations.allOf(account)) {
    dropChat(hub, { account }, chatId);
  }
  repeatOnOwnDevices(hub, caller, { type: "reversePinTriggered" }, { isErasure: true });

  for (const friend of new Set(friends)) {
    if (!mayEraseFor(hub, account, friend)) continue;
    const envelope = envelopeOf(account, friend, message);
    const { conversationId } = envelope;
    dropChat(hub, { account: friend }, conversationId);
    hub.post.notify(
      { account: friend },
      {
        event: EScoketEvents.chatConfig,
        payload: { ...envelope, type: ESocketChatConfigEvents.REVERSE_PIN_TRIGGERED },
        sender: account,
        conversationId,
        created: message.created,
        isErasure: true,
      },
    );
  }
}
