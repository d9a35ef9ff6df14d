/*
 * Answers messages from their banner on one phone and looks at what both phones hold afterwards.
 * The cases cover a group's timer and its refusals, a stranger's request that the answer accepts,
 * and the words that are kept until a message exists. Most checks wait with `eventually`, because
 * the other phone learns of a change through the server.
 */
import { chatOf, eventually, say, textsOf } from "@testing/phones/chatting";
import {
  groupOn,
  historyOn,
  joinedGroup,
  type Member,
  openMember,
  sayIn,
} from "@testing/phones/grouping";
import { openServer } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";
import { ECALLSTATES } from "@/wire/enums";

test("an answer to a group takes its timer, and reaches nobody once the group is out of reach", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  await ben.groupActions.setTimer(groupId, 60);
  const message = await sayIn(groupId, ada, "Who is coming?");
  const answer = (text: string) => ben.answerInBanner(message, ada.userNumber, text);
  const newestOn = async (phone: Member) => (await historyOn(phone, groupId)).at(-1);

  // The spaces around the words are trimmed, and the 60 set above comes back as the message's
  // duration.
  await answer(" I am ");
  const timed = { content: "I am", messageType: "bubble", duration: 60 };
  await eventually(() => newestOn(ada)).toMatchObject(timed);

  await ada.groupActions.removeMember(groupId, ben.userNumber);
  await eventually(async () => (await groupOn(ben, groupId))?.chatContainIDs).toEqual([
    ada.userNumber,
  ]);
  await answer("Removed");
  // After a refusal the words stay as the draft of the group's chat, which Ben still has although
  // he is no longer a member.
  const draft = ben.prefs.draft.of(groupId, ben.userNumber);
  expect(draft.get()).toMatchObject({ value: "Removed" });
  // Now the chat itself is gone from Ben's phone, so there is nowhere to keep words for, and the
  // draft has to go as well. The two alerts belong to "Removed" and "Deleted".
  await ben.groupActions.deleteForMe(groupId);
  await answer("Deleted");
  await eventually(ben.alertRequests.get).toHaveLength(2);
  expect(draft.isStored()).toBe(false);
  // A refused answer to the group mustn't end up in the private chat with Ada, who wrote the
  // message.
  expect(await textsOf(ben, ada)).toEqual([]);
});

test("an answer to a stranger's request accepts it on both sides", async () => {
  const server = await openServer();
  const [ada, ben] = [await openMember(server, "Ada"), await openMember(server, "Ben")];
  // With this setting Ada's first text arrives as a request, which is marked on both phones:
  // `isSpam` on Ben's and `isInFriendsSpam` on Ada's.
  await ben.apiService.updateUser({ allowMessages: ECALLSTATES.ALLOW_CONTACT_REQ });
  const chatOn = (phone: Member) => phone.dbService.getConversationsbyId(chatOf(ada, ben));
  const message = await say(ada, ben, "Is this Ben?");
  await eventually(() => chatOn(ben)).toMatchObject({ isSpam: true });
  await eventually(() => chatOn(ada)).toMatchObject({ isInFriendsSpam: true });

  await ben.answerInBanner(message, ada.userNumber, "It is");

  await eventually(() => textsOf(ada, ben)).toEqual(["Is this Ben?", "It is"]);
  await eventually(() => chatOn(ben)).toMatchObject({ isSpam: false });
  await eventually(() => chatOn(ada)).toMatchObject({ isInFriendsSpam: false });
});

test("an answer is kept until its message is stored, and knows that", async () => {
  const { members } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const message = await say(ada, ben, "Where are you?");
  await eventually(() => textsOf(ben, ada)).toHaveLength(1);
  const kept = ben.prefs.sentTexts.of(chatOf(ada, ben), ben.userNumber);
  const { addMessage } = ben.dbService;
  // Looks at the kept words at the very moment of storing. They must still be there, and `edits`
  // must already hold the message's own time, so that a later look can tell that these words
  // became a message.
  const storing = vi.spyOn(ben.dbService, "addMessage").mockImplementation((...stored) => {
    const [{ created }] = stored;
    const { texts } = kept.get();
    expect(Object.values(texts ?? {})).toMatchObject([{ value: "On my way", edits: created }]);
    return addMessage(...stored);
  });

  await ben.answerInBanner(message, ada.userNumber, "On my way");
  expect(storing).toHaveBeenCalledOnce();
  // Once the message is stored, the kept copy is gone, and the words can't be sent a second time.
  expect(kept.isStored()).toBe(false);
});
