import { z } from "zod";
import { createChatID } from "@/wire/chatId";
import * as field from "../http/fields";
import { newsFor } from "../push/wishes";
import { partnerIn } from "../socket/messages/chats";
import { reach } from "../socket/post/gate";
import { callRecord } from "../views/call";
import { conversationRecord } from "../views/conversation";
import { describeGroup } from "../views/group";
import type { Workplace } from "./family";

const oneChat = z.object({ chatId: field.text() });

export function conversationRoutes(workplace: Workplace): void {
  const { main, shared, store, pushService } = workplace;
  const { conversations } = store;

  // The app sends these for chats that were never opened too: only a stranger's id is refused.
  shared.user("GET conversations/getById/:chatId", oneChat, ({ chatId }, { account }) => {
    partnerIn(chatId, account);
    const conversation = conversations.find(account, chatId);
    return conversation ? [conversationRecord(conversation, account)] : [];
  });

  shared.user("GET conversations/setFriend/:chatId", oneChat, ({ chatId }, { account }) => {
    partnerIn(chatId, account);
    conversations.updateMember(chatId, account, { isFriend: true });
  });

  shared.user("POST conversations/setSpam/:chatId", oneChat, ({ chatId }, { account }) => {
    partnerIn(chatId, account);
    conversations.updateMember(chatId, account, { isSpam: false });
  });

  shared.user("POST conversations/updateDeleteFalse/:chatId", oneChat, ({ chatId }, caller) => {
    const { account } = caller;
    const partner = partnerIn(chatId, account);
    const isWelcome = reach(store, caller, partner, "opening") !== null;
    store.transaction(() => {
      conversations.updateMember(chatId, account, { isDeleted: false });
      if (isWelcome) conversations.updateMember(chatId, partner, { isDeleted: false });
    });
  });

  // The request is dropped, not accepted: should the other write again, it is a request again.
  main.user(
    "POST users/deletespam",
    z.object({ userNumber: field.userNumber }),
    ({ userNumber }, { account }) => {
      const chatId = createChatID(account, userNumber);
      if (conversations.member(chatId, account)?.isSpam) {
        conversations.updateMember(chatId, account, { isDeleted: true });
      }
    },
    { also: ["closed"] },
  );

  shared.user(
    "GET messages/deleteSingleMessage/:created",
    z.object({ created: z.string().regex(/^\d{1,20}$/, "expected a time in milliseconds") }),
    // A phone also names each message with its chat on its socket. A time alone is guessed, and may be that of what nobody has got.
    () => {},
  );

  shared.user("GET push/publicKey", field.nothing, () => pushService.publicKey);

  // For an app in the background that uses no push service.
  shared.user("GET push/news", field.nothing, (_, caller) => newsFor(store, caller));

  shared.user(
    "POST push/getPushInfo",
    z.object({ pushId: field.text().min(1) }),
    ({ pushId }, { account }) => {
      const call = store.calls.findByPushId(account, pushId);
      if (call) {
        const record = callRecord(workplace, call, account);
        return { ...record, caller: call.caller, dateAdded: call.createdAt };
      }
      const group = store.groups.findByPushId(account, pushId);
      if (group) return { ...describeGroup(workplace, group, account), chatId: group.id };
      const conversation = conversations.findByPushId(account, pushId);
      return conversation ? conversationRecord(conversation, account) : {};
    },
    { bare: true },
  );
}
