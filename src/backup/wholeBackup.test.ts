/*
 * Plays out a lost phone from end to end: two phones fill a history, one of them backs it up, and
 * a new phone has to show the same history again. The first helper creates the chats, media and
 * call log and returns the handles that the test needs later. Another turns what a phone shows
 * into plain comparable data, with file contents as base64. The test takes that snapshot on the
 * old phone after some last changes and before it goes offline, then compares the new phone
 * against it. It runs twice, once with the PIN and once with the recovery phrase.
 */
import { randomBytes } from "node:crypto";
import {
  type BackupPhone,
  backUp,
  backupFriends,
  signInOnNewPhone,
  switchOn,
} from "@testing/phones/backup";
import { chatOf, eventually, rowWith, say } from "@testing/phones/chatting";
import { joinWhenInvited, sayIn, wordsOn } from "@testing/phones/grouping";
import { expect, test } from "vitest";
import { type MessageRecord, mediaPathsOf } from "@/wire/records/message";

/**
 * Random content makes every file different, so a file that came back under another's path would
 * show in the comparison.
 */
const file = (size: number) => new Blob([new Uint8Array(randomBytes(size))]);

/** Everything that a backup is for. */
async function liveAWhile(ada: BackupPhone, ben: BackupPhone) {
  const pair = chatOf(ada, ben);
  const first = await say(ada, ben, "Hello");
  const typo = await say(ada, ben, "See you on Munday");
  await ada.addEditMessage(typo, "See you on Monday");
  await say(ben, ada, "It's a deal 🤝");
  await eventually(() => rowWith(ada, ben, "It's a deal 🤝")).toBeDefined();
  const person = (await ada.dbService.getFriendByNumber(ben.userNumber)) ?? undefined;
  await ada.setOwnReaction(first, "heart", person);

  const { groupId } = await ada.groupActions.create({ name: "Walkers", members: [ben.userNumber] });
  await joinWhenInvited(ben, groupId);
  await sayIn(groupId, ben, "Boots or sandals?");
  await eventually(() => wordsOn(ada, groupId)).toEqual(["Boots or sandals?"]);

  const files = [
    { chatId: pair, type: "image", paths: [file(300_000)], text: "the view" },
    { chatId: pair, type: "multiImages", paths: [file(1000), file(90_000)] },
    { chatId: groupId, type: "voice", paths: [file(20_000)] },
  ] as const;
  for (const media of files) expect(await (await ada.sendMedia(media)).sent).toBe(true);
  const theirs = await ben.sendMedia({ chatId: pair, type: "image", paths: [file(5000)] });
  // The record comes from Ben's own phone, so his number is put in as the user to look the message
  // up on Ada's. Her phone has to have the row before the media can be downloaded.
  const key = { ...theirs.message, user: ben.userNumber };
  await eventually(() => ada.dbService.getMessagebyCreated(key)).not.toBeNull();
  await ada.downloadMedia(key);
  await ada.dbService.addCallLog({
    id: "call-1",
    from: ben.userNumber,
    receiver: ada.userNumber,
    status: "missed",
    dateAdded: "1700000000000",
  });
  const regretted = await say(ada, ben, "Forget it");
  return { chats: [pair, groupId], first, regretted };
}

/**
 * A file that isn't there becomes the word "missing" instead of an error, so a history with gaps
 * can still be read and polled until it is whole.
 */
async function bytesOf(phone: BackupPhone, message: MessageRecord): Promise<string[]> {
  const read = async (path: string) => {
    const whole = `${phone.device.files.folders.documents}/${path}`;
    if (!(await phone.device.files.exists(whole))) return "missing";
    return Buffer.from(await (await phone.device.files.read(whole)).arrayBuffer()).toString(
      "base64",
    );
  };
  return Promise.all(mediaPathsOf(message).map(read));
}

/** What a person sees of these chats, files included. */
async function historyOn(phone: BackupPhone, chats: readonly string[]) {
  const rows = await Promise.all(chats.map((chat) => phone.dbService.getMessagebyChatId(chat)));
  // The chats are read one after the other, so the rows are put in one order by their creation
  // string. Without that, two equal histories could differ by order alone.
  const messages = rows.flat().toSorted((one, other) => one.created.localeCompare(other.created));
  const shown = messages.map(async (message) => {
    const { conversationId, created, user, type, content, metaData, reactions } = message;
    return {
      conversationId,
      created,
      user,
      type,
      content,
      metaData,
      reactions,
      files: await bytesOf(phone, message),
    };
  });
  const call = await phone.dbService.getCallLogById("call-1");
  const lists = await Promise.all(chats.map((chat) => phone.dbService.getConversationsbyId(chat)));
  return {
    messages: await Promise.all(shown),
    call: call?.status,
    chats: lists.map((chat) => chat && { chatId: chat.chatId, groupName: chat.groupName }),
  };
}

test.each(["the PIN", "the recovery phrase"])(
  "a lost phone loses nothing, with %s",
  async (means) => {
    const { server, ada, ben } = await backupFriends();
    const { chats, first, regretted } = await liveAWhile(ada, ben);
    const words = await switchOn(ada);
    await backUp(ada);

    // What happens after a backup is in its journal.
    await ada.addEditMessage(first, "Hello, Ben");
    // Edit and deletion both touch messages that the backup already holds, so a restore of the
    // backup alone would bring back "Hello" and the regretted message.
    await ada.dbService.deleteMessagebyCreated(regretted);
    await ada.backup.uploadAsAppIsLeft(ada.userNumber);
    const before = await historyOn(ada, chats);
    // The fixed count and the search for "missing" keep the last comparison honest: two equally
    // empty or broken histories would match as well.
    expect(before).toMatchObject({ messages: { length: 9 }, call: "missed" });
    expect(before.messages.flatMap(({ files }) => files)).not.toContain("missing");
    await ada.goOffline();

    // For the phrase, the server's stored password is overwritten before the new phone signs in.
    // The first restore then answers false, and works once the words have been given.
    if (means !== "the PIN")
      server.store.backups.save(ada.userNumber, { cloudPassword: "bG9zdA==" });
    const phone = await signInOnNewPhone(server, ada, ada.pin);
    expect(phone.moves.at(-1)).toMatchObject({ routeName: "RestoreBackupScreen" });
    expect(phone.RestoreOfferStore.getPending()).not.toBeNull();
    if (means !== "the PIN") {
      expect(await phone.restoreFromActiveSource()).toBe(false);
      expect(await phone.recoverWithPhrase(ada.userNumber, words.join(" "))).toBe(true);
    }
    expect(await phone.restoreFromActiveSource()).toBe(true);
    // Polled, so that anything which arrives after the restore has answered still counts.
    await eventually(() => historyOn(phone, chats)).toEqual(before);
  },
);
