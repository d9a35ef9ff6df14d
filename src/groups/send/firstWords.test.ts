import { eventually } from "@testing/phones/chatting";
import { joinedGroup, joinWhenInvited, openMember, sayIn, wordsOn } from "@testing/phones/grouping";
import { befriend, openServer } from "@testing/phones/messenger";
import { expect, test } from "vitest";
import { EMsgTypes } from "@/wire/enums";
import type { MessageKey } from "@/wire/records/message";

const pictureIn = (chatId: string) =>
  ({ chatId, type: EMsgTypes.image, paths: [new Blob(["a hill"])] }) as const;

test.each(["at once", "after their author's phone was killed", "while their author has no line"])(
  "the first words in a group reach the first who joins %s",
  async (when) => {
    const server = await openServer();
    const [ada, ben] = [await openMember(server, "Ada"), await openMember(server, "Ben")];
    await befriend(ada, ben);
    const members = [ben.userNumber];
    const { groupId } = await ada.groupActions.create({ name: "Walkers", members });
    const write = async (text: string) => {
      const { message, sent } = await ada.groupActions.write({ groupId, text });
      expect(await sent).toBe(false);
      return message;
    };
    const [first, mistaken] = [await write("At eight?"), await write("Oops")];
    await write("Bring a rope");
    const picture = await ada.sendMedia(pictureIn(groupId));
    expect(await picture.sent).toBe(false);
    expect(await ada.isSending("switch")).toBe(false);
    expect(await ada.isSending("end")).toBe(true);
    await ada.groupActions.edit(first, "At nine?");
    await ada.groupActions.eraseForEveryone(groupId, [mistaken]);

    const author = when.endsWith("killed") ? await ada.restart() : ada;
    if (when.endsWith("line")) await author.goOffline();
    await joinWhenInvited(ben, groupId);
    if (when.endsWith("line")) await author.goOnline();
    await eventually(() => wordsOn(ben, groupId)).toEqual(["At nine?", "Bring a rope"]);
    await eventually(() => ben.dbService.getMessagebyCreated(picture.message)).not.toBeNull();
    const unsent = () => author.dbService.getPendingMessagesByGroupId(groupId);
    await eventually(unsent).toBeNull();
    expect(await author.dbService.getRecipientsOf(first)).toEqual([ben.userNumber]);
  },
);

test.each(["with a line", "without one"])(
  "what waits for the invited keeps its author from leaving neither %s",
  async (how) => {
    const server = await openServer();
    const [ada, ben] = [await openMember(server, "Ada"), await openMember(server, "Ben")];
    await befriend(ada, ben);
    const members = [ben.userNumber];
    const { groupId } = await ada.groupActions.create({ name: "Walkers", members });
    const text = await ada.groupActions.write({ groupId, text: "At eight?" });
    const picture = await ada.sendMedia(pictureIn(groupId));
    const isOffline = how === "without one";
    if (isOffline) await ada.goOffline();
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

test("whoever is alone in a group to which nobody is invited writes for his own devices", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  await ben.groupActions.leave(groupId);
  await eventually(() => server.store.groups.member(groupId, ben.userNumber)?.standing).toBe(
    "left",
  );
  await ada.groupActions.refresh(groupId);
  await sayIn(groupId, ada, "Milk, eggs");
});

test("what waits finds somebody who has joined and couldn't say so", async () => {
  const server = await openServer();
  const [ada, ben] = [await openMember(server, "Ada"), await openMember(server, "Ben")];
  await befriend(ada, ben);
  const members = [ben.userNumber];
  const { groupId } = await ada.groupActions.create({ name: "Walkers", members });
  const { sent } = await ada.groupActions.write({ groupId, text: "At eight?" });
  expect(await sent).toBe(false);
  server.store.groups.setMember(groupId, ben.userNumber, { standing: "joined", joinedAt: 1 });
  await eventually(() => wordsOn(ben, groupId)).toEqual(["At eight?"]);
});
