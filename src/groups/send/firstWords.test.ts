/*
 * Checks what becomes of messages written in a group while nobody else is in it. They wait on
 * their author's phone until somebody joins, and are given up once nobody is left who might. The
 * tests run phones against a server and read the outcome from message rows: `isMessageDelivered`
 * true with `isMsgSent` false is waiting, both false is given up. Steps on one phone take time to
 * show on another, so they are awaited with `eventually`.
 */
import { eventually } from "@testing/phones/chatting";
import {
  groupOn,
  invitingGroup,
  joinedGroup,
  joinWhenInvited,
  openMember,
  sayIn,
  wordsOn,
} from "@testing/phones/grouping";
import { expect, test } from "vitest";
import { EMsgTypes } from "@/wire/enums";
import type { MessageKey } from "@/wire/records/message";

const pictureIn = (chatId: string) =>
  ({ chatId, type: EMsgTypes.image, paths: [new Blob(["a hill"])] }) as const;

// The end of each title steers the test: "killed" restarts the author's phone, "line" takes it
// offline while Ben joins, and "at once" does neither.
test.each(["at once", "after their author's phone was killed", "while their author has no line"])(
  "the first words in a group reach the first who joins %s",
  async (when) => {
    const { members, groupId } = await invitingGroup("Ada", "Ben");
    const [ada, ben] = members;
    const write = async (text: string) => {
      const { message, sent } = await ada.groupActions.write({ groupId, text });
      // `sent` resolving to false means that the text has not gone out yet, not that writing it
      // failed.
      expect(await sent).toBe(false);
      return message;
    };
    const [first, mistaken] = [await write("At eight?"), await write("Oops")];
    await write("Bring a rope");
    const picture = await ada.sendMedia(pictureIn(groupId));
    expect(await picture.sent).toBe(false);
    // Waiting messages must not count as sending for "switch", yet they do for "end".
    expect(await ada.isSending("switch")).toBe(false);
    expect(await ada.isSending("end")).toBe(true);
    await ada.groupActions.edit(first, "At nine?");
    expect(await ada.isSending("switch")).toBe(false);
    await ada.groupActions.eraseForEveryone(groupId, [mistaken]);

    const author = when.endsWith("killed") ? await ada.restart() : ada;
    if (when.endsWith("line")) await author.goOffline();
    await joinWhenInvited(ben, groupId);
    if (when.endsWith("line")) await author.goOnline();
    // The edited text arrives in its new wording and the erased "Oops" not at all; the picture has
    // no words and is looked up by its key.
    await eventually(() => wordsOn(ben, groupId)).toEqual(["At nine?", "Bring a rope"]);
    await eventually(() => ben.dbService.getMessagebyCreated(picture.message)).not.toBeNull();
    const unsent = () => author.dbService.getPendingMessagesByGroupId(groupId);
    await eventually(unsent).toBeNull();
    // Ben alone is on record as a recipient, which is what `isOwed` goes by when somebody asks for
    // a message once more.
    expect(await author.dbService.getRecipientsOf(first)).toEqual([ben.userNumber]);
  },
);

test.each(["with a line", "without one"])(
  "what waits for the invited keeps its author from leaving neither %s",
  async (how) => {
    const { server, members, groupId } = await invitingGroup("Ada", "Ben");
    const [ada] = members;
    const text = await ada.groupActions.write({ groupId, text: "At eight?" });
    const picture = await ada.sendMedia(pictureIn(groupId));
    const isOffline = how === "without one";
    if (isOffline) await ada.goOffline();
    // Both messages still wait at this point, and leaving has to give them up rather than be held
    // up by them.
    await ada.groupActions.leave(groupId);
    if (isOffline) await ada.goOnline();
    const state = async (key: MessageKey) => {
      const row = await ada.dbService.getMessagebyCreated(key);
      return row && { isWell: row.isMessageDelivered, isSent: row.isMsgSent };
    };
    for (const { message } of [text, picture]) {
      await eventually(() => state(message)).toEqual({ isWell: false, isSent: false });
    }
    await eventually(() => server.store.groups.find(groupId)?.isDeleted).toBe(true);
  },
);

test.each([
  "declines",
  "is uninvited",
  "declines while their author has no line",
  "declines before a restart",
])("the first words are given up once the last of the invited %s", async (ending) => {
  const { members, groupId } = await invitingGroup("Ada", "Ben");
  const [ada, ben] = members;
  const text = await ada.groupActions.write({ groupId, text: "At eight?" });
  const picture = await ada.sendMedia(pictureIn(groupId));
  expect([await text.sent, await picture.sent]).toEqual([false, false]);
  await ada.groupActions.edit(text.message, "At nine?");
  // Ben's phone must know of the group before he declines.
  await eventually(async () => (await groupOn(ben, groupId))?.users).toContain(ben.userNumber);

  // In these cases Ada learns of the ending only when she is back online, in the last one after a
  // restart.
  const isAway = ending.includes(" while ") || ending.includes(" before ");
  if (isAway) await ada.goOffline();
  if (ending === "is uninvited") await ada.groupActions.cancelInvitation(groupId, ben.userNumber);
  else await ben.groupActions.decline(groupId);
  const author = ending.endsWith("restart") ? await ada.restart() : ada;
  if (isAway) await author.goOnline();

  const state = async ({ message }: { message: MessageKey }) => {
    const row = await author.dbService.getMessagebyCreated(message);
    return row && { isWell: row.isMessageDelivered, isSent: row.isMsgSent };
  };
  const route = { account: author.userNumber, chatId: groupId };
  for (const given of [text, picture]) {
    await eventually(() => state(given)).toEqual({ isWell: false, isSent: false });
    // A try that was due before they were given up.
    await expect(author.sendInOrder(route, given.message)).rejects.toThrow();
  }
  // With nobody left to wait for, a later message is an ordinary one, and writing it must not
  // revive the two given up.
  await sayIn(groupId, author, "Milk, eggs");
  for (const given of [text, picture]) {
    expect(await state(given)).toEqual({ isWell: false, isSent: false });
  }
  expect(await author.isSending("switch")).toBe(false);
});

test.each(["granted", "refused"])(
  "the first words wait for whoever asks to join, until he is %s",
  async (answer) => {
    const { server, members, groupId } = await invitingGroup("Ada");
    const [ada] = members;
    const dan = await openMember(server, "Dan");
    await dan.checkGroupLinkValidOrNot(await ada.groupActions.resetLink(groupId));
    await dan.groupActions.askToJoin(groupId);
    // Ada's phone must know of the request before she writes, or there would be nobody to wait
    // for.
    await eventually(async () => (await groupOn(ada, groupId))?.pendingRequests).toHaveLength(1);
    const { message, sent } = await ada.groupActions.write({ groupId, text: "At eight?" });
    expect(await sent).toBe(false);
    const state = async () => {
      const row = await ada.dbService.getMessagebyCreated(message);
      return row && { isWell: row.isMessageDelivered, isSent: row.isMsgSent };
    };
    expect(await state()).toEqual({ isWell: true, isSent: false });
    if (answer === "granted") {
      await ada.groupActions.grant(groupId, [dan.userNumber]);
      await eventually(() => wordsOn(dan, groupId)).toEqual(["At eight?"]);
    } else {
      await ada.groupActions.refuse(groupId, [dan.userNumber]);
      // A refusal leaves nobody who might still join, so the text goes from waiting to given up.
      await eventually(state).toEqual({ isWell: false, isSent: false });
      await sayIn(groupId, ada, "Milk, eggs");
    }
  },
);

test("whoever is alone in a group to which nobody is invited writes for his own devices", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  await ben.groupActions.leave(groupId);
  await eventually(() => server.store.groups.member(groupId, ben.userNumber)?.standing).toBe(
    "left",
  );
  // Ada's phone has to learn that Ben has left, or he might still count as a member when she
  // writes.
  await ada.groupActions.refresh(groupId);
  await sayIn(groupId, ada, "Milk, eggs");
});

test("what waits finds somebody who has joined and couldn't say so", async () => {
  const { server, members, groupId } = await invitingGroup("Ada", "Ben");
  const [ada, ben] = members;
  const { sent } = await ada.groupActions.write({ groupId, text: "At eight?" });
  expect(await sent).toBe(false);
  // Set on the server alone: Ben's phone announces nothing, so the waiting text has to reach him
  // without that.
  server.store.groups.setMember(groupId, ben.userNumber, { standing: "joined", joinedAt: 1 });
  await eventually(() => wordsOn(ben, groupId)).toEqual(["At eight?"]);
});
