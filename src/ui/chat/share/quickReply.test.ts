import { eventually, textsOf } from "@testing/phones/chatting";
import { groupOn, historyOn, joinedGroup, type Member, sayIn } from "@testing/phones/grouping";
import { expect, test } from "vitest";
import { friendProfileFrom } from "@/wire/records/friend";

test("an answer to a group takes its timer, and reaches nobody once the group is out of reach", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  await ben.groupActions.setTimer(groupId, 60);
  const message = await sayIn(groupId, ada, "Who is coming?");
  const sender = friendProfileFrom({ userNumber: ada.userNumber });
  const answer = (text: string) => ben.sendQuickReply({ message, sender }, text);
  const newestOn = async (phone: Member) => (await historyOn(phone, groupId)).at(-1);

  await answer(" I am ");
  const timed = { content: "I am", messageType: "bubble", duration: 60 };
  await eventually(() => newestOn(ada)).toMatchObject(timed);

  await ada.groupActions.removeMember(groupId, ben.userNumber);
  await eventually(async () => (await groupOn(ben, groupId))?.chatContainIDs).toEqual([
    ada.userNumber,
  ]);
  await answer("Removed");
  await ben.groupActions.deleteForMe(groupId);
  await answer("Deleted");
  await eventually(ben.alertRequests.get).toHaveLength(2);
  expect(await textsOf(ben, ada)).toEqual([]);
});
