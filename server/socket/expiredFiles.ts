import { isOneToOne } from "@/wire/chatId";
import {
  EGroupEvents,
  EGroupTypes,
  EMsgTypes,
  EScoketEvents,
  ESocketChatConfigEvents,
} from "@/wire/enums";
import { holdsAccount } from "../store/devices";
import type { AwaitedFile } from "../store/fileClaims";
import type { Hub } from "./hub";

/** Tells somebody who has yet to fetch the file that it has gone. He can ask its author to send it again. */
function sayExpired(hub: Hub, { account, udid, ...named }: AwaitedFile): void {
  const { post, nextCreated, store } = hub;
  // A phone that has lost the account since would take whatever waits for it as the order to erase its chats.
  if (!holdsAccount(store.devices.find({ account, udid }))) return;
  const { conversationId, sender, created } = named;
  const stamps = { id: created, time: created, user: sender, receiver: account, content: "" };
  const message = { type: EMsgTypes.mediaTimeExceeded, ...named, ...stamps };
  const notice = isOneToOne(conversationId)
    ? {
        event: EScoketEvents.chatConfig,
        payload: { type: ESocketChatConfigEvents.CREATE, to: account, conversationId, message },
      }
    : {
        event: EGroupEvents.GROUP_CONFIG,
        payload: {
          type: EGroupTypes.CREATE_MESSAGE,
          groupId: conversationId,
          message: { ...message, groupId: conversationId, chatId: conversationId },
        },
      };
  const payload = { from: sender, ...notice.payload };
  // The notice has a name of its own: under the message's name, the phone would delete the message.
  const name = { sender, conversationId, created: nextCreated() };
  post.sendOnce({ account, udid }, { ...notice, payload, ...name });
}

/** Tells those who have yet to fetch a file that its time is up. */
export function followExpiry(hub: Hub): void {
  hub.events.on("filesExpired", (awaited) => {
    for (const file of awaited) {
      hub.turns.run("Telling of an expired file", () => sayExpired(hub, file));
    }
  });
}
