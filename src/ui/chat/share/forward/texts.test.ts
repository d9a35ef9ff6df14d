/*
 * Two phones on one server check both ends of forwarding to a group: a member's text arrives, and
 * a removed member's text is refused with a sentence. Each target is built from the sending
 * phone's own stored record of the group.
 */
import { eventually } from "@testing/phones/chatting";
import { groupOn, joinWhenInvited, loadGroups, wordsOn } from "@testing/phones/grouping";
import { befriend, openMessenger, openServer } from "@testing/phones/messenger";
import { expect, test } from "vitest";
import { toChatDetails } from "@/wire/records/conversation";

const load = async () => ({
  ...(await loadGroups()),
  ...(await import("./texts")),
  ...(await import("../targets/target")),
});

test("a text that is forwarded to a group reaches its members, and nobody once one is out of it", async () => {
  const server = await openServer();
  const ada = await openMessenger(server, "Ada", { load });
  const ben = await openMessenger(server, "Ben", { load });
  await befriend(ada, ben);
  const members = [ben.userNumber];
  const { groupId } = await ada.groupActions.create({ name: "Walkers", members });
  await joinWhenInvited(ben, groupId);
  await eventually(async () => (await groupOn(ada, groupId))?.chatContainIDs).toHaveLength(2);

  const target = ada.groupTarget(toChatDetails((await groupOn(ada, groupId)) ?? {}));
  // The result lists refusals, so an empty array means the text was stored for the group.
  expect(await ada.sendTextToMultipleUsers([target], ["Seven o’clock"])).toEqual([]);
  await eventually(() => wordsOn(ben, groupId)).toEqual(["Seven o’clock"]);

  // The picker may have been open since before.
  const bens = ben.groupTarget(toChatDetails((await groupOn(ben, groupId)) ?? {}));
  await ada.groupActions.removeMember(groupId, ben.userNumber);
  // Ben's phone has to learn of the removal before he sends. His target was made earlier and still
  // describes him as a member.
  await eventually(async () => (await groupOn(ben, groupId))?.chatContainIDs).toHaveLength(1);
  expect(await ben.sendTextToMultipleUsers([bens], ["I’m in"])).toEqual([
    "You’re not in this group.",
  ]);
  // Ben's own rows are checked too, since a refused text mustn't be stored on his side either.
  expect(await wordsOn(ben, groupId)).toEqual(["Seven o’clock"]);
});
