/*
 * Fills Bob's side of the store with chats, message requests and group invitations from strangers,
 * then measures what a connecting phone is sent before the first waiting messages. The data goes
 * straight into the store instead of over sockets. `beginAll` comes before `changeAll`, which
 * works on the same chats and groups by their numbers. `sentAhead` then opens a socket for Bob and
 * adds up the packets by event. The second test needs no crowd: it looks at one erased chat and at
 * its place before `INIT`.
 */
import { LIMITS } from "@server/limits";
import { openGroupKeys } from "@server/security/groupKeys";
import { readSettings } from "@server/settings";
import {
  ada,
  befriend,
  bob,
  connect,
  eventsOf,
  eventually,
  open,
  server,
  toBob,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { expect, test } from "vitest";
import { createChatID } from "@/wire/chatId";
import { NAMES_WILL_DO } from "@/wire/socket/auth";

withAdaAndBob({ limitsOff: "all" });

/** In bytes, as much as a line of 2 Mbit/s takes in three quarters of a second. */
const MOST_AHEAD = 187_500;
const CHATS = 1000;
const REQUESTS = 5000;
const STRANGERS = CHATS + REQUESTS;
const INVITATIONS = LIMITS.groupsUnanswered.most;
/** Who have been in each group. */
const COMERS = 1300;
/**
 * Everything up to 1 counts as erased, which matches the `upTo: 1` in the events that tell of it.
 */
const ERASED = { erasedUpTo: 1, keptOutUpTo: 1, seenUpTo: 1 };

/**
 * Nine digits for every index used here, so that the order of the numbers as text, in the SQL
 * below, is also the order of the indexes.
 */
const stranger = (index: number) => String(300_000_000 + index);
const groupOf = (index: number) => String(1_700_000_000_000 + index);

/** All that strangers may begin with Bob. */
function beginAll(): void {
  const { store, dataFolder } = server;
  const { accounts, conversations, db, groups, transaction } = store;
  const keys = openGroupKeys({ ...readSettings({}), dataFolder }, store).create();
  transaction(() => {
    for (let index = 0; index < STRANGERS; index++) {
      accounts.create(stranger(index), "key", { userName: "Somebody" });
      const id = conversations.open(stranger(index), bob.number);
      // Indexes 0 to 999 become chats that Bob hasn't asked for, and 1000 to 5999 become spam, so
      // no stranger is both.
      const isSpam = index >= CHATS;
      conversations.updateMember(id, bob.number, { isSpam, isUnasked: !isSpam });
    }
    for (let index = 0; index < INVITATIONS; index++) {
      const id = groupOf(index);
      groups.create({ id, creator: stranger(0), ...keys }, { groupName: "Crowd" });
      // One statement for the whole crowd of a group. Those below the bound have joined, one fewer
      // than the limit for members, and the rest have left. Were the limit 100, strangers 0 to 98
      // would have joined and 99 to 1299 have left.
      db.run(
        `INSERT INTO groupMembers (groupId, account, standing, joinedAt)
         SELECT ?, number, iif(number < ?, 'joined', 'left'), 1 FROM accounts
         WHERE number >= ? ORDER BY number LIMIT ?`,
        ...[id, stranger(LIMITS.groupMembers.most - 1), stranger(0), COMERS],
      );
      groups.setMember(id, bob.number, { standing: "invited", invitedAt: 1 });
    }
  });
}

/** They change all of it, take back what they have written in each chat, and erase the chat. */
function changeAll(): void {
  const { conversations, groups, inbox, transaction } = server.store;
  const device = { account: bob.number, udid: bob.udid };
  transaction(() => {
    for (let index = 0; index < STRANGERS; index++) {
      const sender = stranger(index);
      const conversationId = createChatID(sender, bob.number);
      conversations.setDetails(conversationId, { bubbleMessageTimer: 30 });
      conversations.noteErasure(conversationId, bob.number, ERASED);
      conversations.noteTakenBack(conversationId, bob.number, { by: sender, ids: ["3"] });
      // Two items for each sender, one for the erasure and one for the message taken back, so 6000
      // strangers make 12,000 calls of `put`.
      const item = { sender, conversationId, isFromStranger: true };
      const payload = { type: "DELETEFOREVEYONE", from: sender, conversationId, upTo: 1 };
      const erasure = { event: "convoConfig", payload, isErasure: true };
      inbox.put(device, { ...item, created: "2", kind: "convoConfig ", body: erasure });
      const takenBack = { type: "deleteMessages", content: ["1"], conversationId };
      inbox.put(device, { ...item, created: "3", kind: "message deleteMessages", body: takenBack });
    }
    for (let index = 0; index < INVITATIONS; index++) {
      const group = groups.find(groupOf(index));
      if (group) groups.setDetails(group, { groupName: "x".repeat(100) });
    }
  });
}

/** In bytes, by event, what Bob is sent ahead of the first messages that have waited. */
async function sentAhead(handshake: object): Promise<Map<string, number>> {
  const { socket, close } = await open(bob, handshake);
  socket.offAny();
  const ahead = new Map<string, number>();
  let hasCome = false;
  socket.io.engine.on("packet", ({ data = "" }) => {
    // A packet such as `2["INIT",{}]` gives `INIT`. What doesn't match, such as a ping without
    // data, is counted under the empty name.
    const [, event = ""] = /^\d+\["(\w+)"/.exec(data) ?? [];
    // Set before the sum below, so that neither the packet with the waiting messages nor anything
    // after it is counted.
    hasCome ||= event === "GET_USER_ALL_MESSAGES";
    if (!hasCome) ahead.set(event, (ahead.get(event) ?? 0) + data.length);
  });
  await eventually(() => hasCome).toBe(true);
  close();
  return ahead;
}

test("a friend's word waits for nothing that strangers can make long", async () => {
  befriend();
  // Gives Bob a friend's message that is already waiting when he connects.
  await (await connect(ada)).ask("chatConfig", toBob("1"));
  beginAll();
  changeAll();
  const handshake = { heldEntries: NAMES_WILL_DO };
  for (const isNewUserLoggedIn of [false, true]) {
    const ahead = await sentAhead({ ...handshake, isNewUserLoggedIn });
    const total = [...ahead.values()].reduce((sum, bytes) => sum + bytes, 0);
    // Soft, so that a failure with one handshake doesn't keep the other from being tried. The
    // message shows the bytes by event.
    expect.soft(total, JSON.stringify([...ahead])).toBeLessThan(MOST_AHEAD);
  }
}, 60_000);

test("what one of them has erased is told ahead of the chats, also to a phone that comes back", async () => {
  const id = server.store.conversations.open(ada.number, bob.number);
  server.store.conversations.noteErasure(id, bob.number, ERASED);
  const phone = await connect(bob, { isNewUserLoggedIn: true });
  const ahead = phone.heard.slice(0, eventsOf(phone).indexOf("INIT"));
  expect(ahead).toContainEqual({
    event: "UPDATE_USER_SETTING",
    payload: { type: "deleteForEveryOne", conversation: { chatId: id }, upTo: 1 },
  });
});
