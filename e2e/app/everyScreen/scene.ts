/** An account as somebody has it who uses the app every day, for the screens to show. */
import { logOf, noticeOf } from "@/calls/records";
import { currentUserNumber } from "@/core/account";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { device } from "@/device";
import { groupActions } from "@/groups/actions";
import { sendMedia } from "@/messaging/media/send";
import { saveContact } from "@/services/contacts/saveContact";
import { readPhoto } from "@/services/pickers/photos";
import { createChatID } from "@/wire/chatId";
import { ECallType } from "@/wire/enums";
import { friendProfileFrom } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";

export interface Person {
  number: string;
  name: string;
}

const HOUR_MS = 3_600_000;
const TALK = [
  "Are we still on for tomorrow?",
  "I can be there a little after seven, unless the train is late again.",
  "Bring the keys to the studio",
];

/** The test puts these files beside the site. */
async function file(name: string, type: string): Promise<File> {
  // The path is taken from the root of the site. The type is given by the caller, so it doesn't
  // depend on what the server says of the file.
  const response = await fetch(`/${name}`);
  return new File([await response.blob()], name, { type });
}
const photoFile = () => file("sideways.jpg", "image/jpeg");

/**
 * `age` is in hours, and the lines follow a minute apart. With an age of 2 they are 120, 119 and
 * 118 minutes old. The middle line is the account's own, the others are from `user`.
 */
async function talk(chatId: string, user: string, age: number): Promise<void> {
  const me = currentUserNumber();
  for (const [index, content] of TALK.entries()) {
    const time = String(Date.now() - age * HOUR_MS + index * 60_000);
    await dbService.addMessage({
      conversationId: chatId,
      created: time,
      time,
      type: "text",
      messageType: "normal",
      content,
      user: index === 1 ? me : user,
      isMine: index === 1,
    });
  }
}

/** Once. The first of the people is the one whom most screens are about. */
export async function fillAccount(people: readonly Person[]): Promise<void> {
  const me = currentUserNumber();
  // Marked as seen, or the modal would open by itself.
  prefs.WHAT_NEW_22_MODAL.set(true);
  // The index makes the calls differ: the first person has a completed outgoing audio call, the
  // second a missed video call, the third a missed audio call, begun 1, 2 and 3 hours ago. The
  // contact is saved first, because the call's log needs the saved record.
  for (const [index, { number, name }] of people.entries()) {
    const saved = await saveContact(number, name);
    if (saved.status !== "OK") throw new Error(saved.data);
    const chatId = createChatID(me, number);
    await dbService.addConversation({ chatId, chatContainIDs: [me, number], creator: me });
    await talk(chatId, number, index + 1);
    const isOutgoing = index === 0;
    const call = {
      id: String(index),
      status: isOutgoing ? ECallType.COMPLETE : ECallType.MISSED,
      isOutgoing,
      isAudioCall: index !== 1,
      startTime: String(Date.now() - (index + 1) * HOUR_MS),
      duration: { mins: 4 },
    };
    await dbService.addMessage(noticeOf(call, logOf(call, saved.data, me)));
  }
  const members = people.map(({ number }) => number);
  const { groupId } = await groupActions.create({
    name: "Allotment",
    description: "Who waters when",
    members,
  });
  await talk(groupId, members[0] ?? "", 1);

  const photo = await photoFile();
  // With three people this makes four chats, the group being the last. `sendMedia` resolves before
  // the sending is over, so `sent` is awaited too. Otherwise the test could open the app again
  // while a picture is still on its way.
  for (const chatId of [...members.map((member) => createChatID(me, member)), groupId]) {
    const { sent } = await sendMedia({ chatId, paths: [photo], type: "image" });
    await sent;
  }
}

/** What the entries choose from. It is read anew after every start. */
export async function readScene() {
  const me = currentUserNumber();
  const [friend, ...others] = (await dbService.getMyFriendsInMyContacts()).map(friendProfileFrom);
  const chats = await dbService.getAllConversations();
  const group = chats.find(({ isGroup }) => isGroup);
  // Stops here with a clear message, and spares the entries from checking for a missing friend or
  // group.
  if (!friend || !group) throw new Error("The account is empty");
  const chatId = createChatID(me, friend.userNumber);
  // The first chunk is enough, as `fillAccount` puts only three texts, a call notice and a picture
  // into this chat.
  const { data: messages } = await dbService.getConversationsFirstChunk(chatId);
  const find = (type: string): MessageRecord => {
    const found = messages.find((message) => message.type === type);
    if (!found) throw new Error(`The chat has no ${type}`);
    return found;
  };
  return {
    me,
    friend,
    others,
    chatId,
    group,
    chats,
    groupId: group.chatId,
    text: find("text"),
    picture: find("image"),
    photo: await readPhoto(await photoFile()),
    // A method, so that the clip is fetched only for an entry that asks, and anew each time.
    // `file` stands after the spread, so it wins over a field of that name in the metadata.
    async video() {
      const clip = await file("clip.mp4", "video/mp4");
      return { ...(await device.videos.getVideoMetaData(clip)), file: clip };
    },
    document: await file("lease.pdf", "application/pdf"),
  };
}

/**
 * Derived from what `readScene` returns, so a field added there reaches the entries without a
 * second declaration.
 */
export type Scene = Awaited<ReturnType<typeof readScene>>;
