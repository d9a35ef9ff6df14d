import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { hasTrait } from "@/wire/messageTypes";
import { normaliseNumber } from "@/wire/numbers";
import { messageFrom } from "@/wire/records/message";
import { clearConversationState } from "../conversations/cache";
import {
  setChatCountInPreferences,
  setChatDetailsInPrefrences,
  setLastMessageForChatInPreferences,
} from "../conversations/entries";
import { writeAll } from "../engine/execute";
import {
  insertSelecting,
  insertStatement,
  insertStatements,
  type Values,
} from "../engine/statements";
import { forgetFriends } from "../friends/friendsMap";
import type { ChangeNote } from "../messages/latestChanges";
import { setFriendInPreferences } from "../profiles/preferenceCopy";
import { isSent } from "./unsent";

/** A chat as the account's other device has stored it, its messages oldest first. */
export interface LinkedChat {
  conversation: Values<"conversations">;
  messages: readonly Values<"messages">[];
  groupKeys: readonly Values<"groupKeys">[];
  /** When its messages were last changed and its settings chosen. Earlier releases don't tell. */
  changes?: readonly ChangeNote[] | undefined;
}

const KEEP_STORED = { onConflict: "ignore" } as const;

function* chatStatements(account: string, chats: readonly LinkedChat[]) {
  for (const { conversation } of chats) {
    // A group's picture is a file of the phone, and is fetched anew where there is none.
    const chat = { ...conversation, id: undefined, isChatFor: account, thumbLocalUrl: "" };
    yield insertStatement("conversations", chat, KEEP_STORED);
  }
  yield* insertStatements(
    "messages",
    chats.flatMap(({ messages }) =>
      messages.map((row) => {
        const user = row.user ? normaliseNumber(String(row.user)) : null;
        return { ...row, user, isMessageFor: account };
      }),
    ),
  );
  yield* insertStatements(
    "groupKeys",
    chats.flatMap(({ groupKeys }) => groupKeys.map((row) => ({ ...row, isKeyFor: account }))),
  );
  const notes = chats.flatMap(({ conversation: { chatId }, changes = [] }) =>
    changes.map(({ messageId, author, erasedAt }) => [chatId, messageId, author, erasedAt]),
  );
  const noting = insertSelecting("erasedMessages", {
    erasedFor: "?",
    chatId: "value ->> 0",
    messageId: "value ->> 1",
    author: "value ->> 2",
    erasedAt: "value ->> 3",
  });
  yield {
    // Of a chat that was here before, a later change may be known.
    sql: `${noting} FROM jsonb_each(?) WHERE true
      ON CONFLICT DO UPDATE SET erasedAt = max(erasedAt, excluded.erasedAt)`,
    params: [account, JSON.stringify(notes)],
  };
}

/** What the chat list draws at once. */
function keepEntries(account: string, { conversation, messages }: LinkedChat): void {
  const chatId = String(conversation.chatId);
  setChatDetailsInPrefrences(conversation, account);
  const last = messages.findLast(
    ({ showLogInChat, type }) => !showLogInChat && !hasTrait(String(type), "setting"),
  );
  if (last) setLastMessageForChatInPreferences(chatId, messageFrom(last), account);
  const unread = messages.filter(({ renderTime }) => renderTime === 0).map(({ time }) => time);
  setChatCountInPreferences(chatId, new Set(unread).size, account);
}

/** Stores all of it for `account` or nothing. Chats that are stored already stay as they are. */
export async function addLinkedChats(account: string, given: readonly LinkedChat[]): Promise<void> {
  const chats = given.map((chat) => ({
    ...chat,
    messages: chat.messages.filter((row) => isSent(row, account)),
  }));
  await writeAll([...chatStatements(account, chats)]);
  clearConversationState(account);
  for (const chat of chats) keepEntries(account, chat);
  // Some of the messages may be about to disappear.
  emitLocalEvent(EListners.bubbleClockStarted);
}

/** Each comes with a picture, and a commit is copied to the engine whole. */
const FRIENDS_AT_ONCE = 200;

export async function addLinkedFriends(
  account: string,
  friends: readonly Values<"friends">[],
): Promise<void> {
  for (let first = 0; first < friends.length; first += FRIENDS_AT_ONCE) {
    await writeAll(
      friends.slice(first, first + FRIENDS_AT_ONCE).map((friend) => {
        const own = { ...friend, friendId: undefined, friendOf: account };
        return insertStatement("friends", own, { onConflict: "replace" });
      }),
    );
  }
  forgetFriends(account);
  for (const friend of friends) setFriendInPreferences(friend, account);
}
