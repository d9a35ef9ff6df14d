/** What somebody sends again arrives once, although nobody can tell him whether the first try did. */
import { standIn } from "@testing/engines";
import { allTold, caughtUp, chatOf, eventually } from "@testing/phones/chatting";
import { joinedGroup, joinWhenInvited, wordsOn } from "@testing/phones/grouping";
import {
  befriend,
  type Messenger,
  openMessenger,
  openServer,
  storeFriend,
} from "@testing/phones/messenger";
import { loadChats, openChatWith } from "@testing/phones/openChats";
import { expect, test, vi } from "vitest";
import type { MediaEngine, Upload } from "@/messaging/engines";
import { EGroupEvents, EMsgTypes, EScoketEvents, WHOCANPOSTINGROUP } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { type MessageRecord, messageFrom } from "@/wire/records/message";

/**
 * The modules are imported when the function is called, not along with this file. Their exports
 * are spread into one object, so of two exports with the same name the later one wins.
 */
const load = async () => ({
  ...(await loadChats()),
  ...(await import("../bubbles/resend/failedMessage")),
  ...(await import("../message/deliveryMarks")),
  ...(await import("@/messaging")),
  ...(await import("@/core/media/failedHere")),
  ...(await import("@/messaging/engines")),
  ...(await import("@/messaging/media/send")),
  ...(await import("@/messaging/control/chats/erasing")),
});
type Phone = Messenger<Awaited<ReturnType<typeof load>>>;

async function twoPhones() {
  const server = await openServer();
  const ada = await openMessenger(server, "Ada", { load });
  const ben = await openMessenger(server, "Ben", { load });
  await befriend(ada, ben);
  return { server, ada, ben };
}

/** The texts in the order in which they stand, each with whether it shows as failed. */
async function shownOn(phone: Phone, partner: Phone): Promise<[string, boolean][]> {
  // This reads the phone's database and not an open chat's list, so a message that is shown ahead
  // of being stored doesn't count.
  const rows = await phone.dbService.getMessagebyChatId(chatOf(phone, partner));
  // Only texts are kept, so a photo has to be counted separately. The oldest comes first, and a
  // text that arrived twice would stand here twice.
  return rows
    .filter(({ type }) => type === EMsgTypes.text)
    .toSorted((one, other) => Number(one.time) - Number(other.time))
    .map((row) => [row.content, phone.hasFailed(row)]);
}

/**
 * Asks for any other event go through to the real function, even while the answers are spoiled.
 */
const WRITING: readonly string[] = [EScoketEvents.chatConfig, EGroupEvents.GROUP_CONFIG];

/** Until the result is called, the server refuses what is written, or takes it and isn't heard. */
function spoilAnswers({ socketService }: Messenger, how: "refused" | "unheard"): () => void {
  const ask = socketService.askServer;
  const asking = vi.spyOn(socketService, "askServer").mockImplementation(async (event, ...rest) => {
    if (!WRITING.includes(event)) return ask(event, ...rest);
    // The real function isn't called here, so the server never sees the message and the phone gets
    // nothing but the error status.
    if (how === "refused") return { status: "error" };
    // The server's work is awaited before the error is thrown. So it already has the message when
    // the sender learns of a failure, and the next try is a true duplicate.
    await ask(event, ...rest);
    throw new ExpectedError("The line is gone");
  });
  return () => asking.mockRestore();
}

const newestOf = (chat: { get(): { newest: MessageRecord | null } }): MessageRecord =>
  chat.get().newest ?? expect.fail("The chat is empty");

/** The server has refused what Ada wrote, and takes all that follows. */
async function refusedHello() {
  const phones = await twoPhones();
  const { ada, ben } = phones;
  const adas = await openChatWith(ada, ben);
  const mend = spoilAnswers(ada, "refused");
  await adas.send("Hello");
  // The failure must be on record before the answers are mended. Otherwise the first try could
  // still be under way and reach the server after all.
  await eventually(() => shownOn(ada, ben)).toEqual([["Hello", true]]);
  mend();
  return { ...phones, adas };
}

// "Hello" is tried three times: the first is refused, the second is taken but its answer is lost,
// and so is the answer to the third. Only "Bye" is sent with the answers mended.
test("a text that is tried again after a lost answer arrives once, and no longer shows as failed", async () => {
  const { server, ada, ben, adas } = await refusedHello();
  const mend = spoilAnswers(ada, "unheard");
  await adas.reload();
  await adas.resend(newestOf(adas));
  await eventually(() => shownOn(ben, ada)).toEqual([["Hello", false]]);
  await adas.resend(newestOf(adas));
  mend();
  await adas.send("Bye");

  // "Bye" left after all the tries, and the whole list is compared, so a second "Hello" beside it
  // would fail the test.
  await eventually(() => shownOn(ben, ada)).toEqual([
    ["Hello", false],
    ["Bye", false],
  ]);
  // Ada's list is read just once below, without polling, so she has to be up to date first.
  await caughtUp(server, ada);
  expect(await shownOn(ada, ben)).toEqual([
    ["Hello", false],
    ["Bye", false],
  ]);
});

test("what is tried again without a line waits for one, also through a kill", async () => {
  const { ada, ben, adas } = await refusedHello();
  await ada.goOffline();
  await adas.reload();
  await adas.resend(newestOf(adas));
  // Trying again takes the failure mark away at once, although nothing can have left yet, and no
  // alert is asked for.
  expect(await shownOn(ada, ben)).toEqual([["Hello", false]]);
  expect(ada.alertRequests.get()).toEqual([]);

  // The call to `resend` belonged to the phone before the restart, so only what it had stored can
  // bring the message to Ben now.
  const again = await ada.restart();
  await again.goOnline();
  await eventually(() => shownOn(ben, ada)).toEqual([["Hello", false]]);
});

/** Uploads that last until the test ends them. */
function heldUploads() {
  // Each call of `upload` adds the two ends of its promise here, and they are taken out in the
  // order in which the uploads began.
  const jobs: { finish(upload: Upload): void; fail(error: unknown): void }[] = [];
  const media: Partial<MediaEngine> = {
    upload: () => new Promise((finish, fail) => jobs.push({ finish, fail })),
    discard: async () => {},
    // The file is here.
    onDownload: async (row) => messageFrom(row),
    onDecrypt: async (row) => messageFrom(row),
  };
  // An empty queue gives undefined, which makes `waitUntil` look again, for up to 20 seconds. A
  // job is removed as it is taken, so each call gets a later upload.
  const next = async () => await vi.waitUntil(() => jobs.shift(), { timeout: 20_000 });
  return { media, next };
}

/** Ada's photo has reached the server when her app is killed, and is going up again. */
async function photoUploadedTwice() {
  const { server, ada, ben } = await twoPhones();
  await ada.messagesService.sendText({ to: ben.userNumber, text: "Look" });
  await eventually(() => shownOn(ben, ada)).toEqual([["Look", false]]);
  await caughtUp(server, ben);
  // With Ben away, his phone can't let Ada know that the photo has come. A test that wants this
  // brings him back itself.
  await ben.goOffline();
  const { media, next } = heldUploads();
  standIn(ada.mediaEngine, media);
  const chatId = chatOf(ada, ben);
  const photo = { chatId, type: EMsgTypes.image, paths: [new Blob(["view"])] } as const;
  spoilAnswers(ada, "unheard");
  const { message, sent } = await ada.sendMedia(photo);
  const stored = { address: `${ada.globalState.apiUrls.fileUploader}/f1#salt`, fileUrl: "f1" };
  // The first upload succeeds and the server takes the message, but the answer is lost. So `sent`
  // is false for a photo that has in fact left.
  (await next()).finish(stored);
  expect(await sent).toBe(false);

  await ada.goOffline();
  const again = await ada.restart();
  standIn(again.mediaEngine, media);
  await again.goOnline();
  const upload = await next();
  const finishNext = async () => (await next()).finish({ ...stored, fileUrl: "f2" });
  // Read afresh on each call, because the tests watch its marks change.
  const row = async () =>
    (await again.dbService.getMessagebyCreated(message)) ?? expect.fail("Gone");
  return { ada: again, ben, upload, finishNext, row };
}

test("a photo that may have left isn't discarded as if nobody had it, and tried again arrives once", async () => {
  const { ada, ben, upload, finishNext, row } = await photoUploadedTwice();
  expect(await ada.discardMessage(await row())).toBe(false);
  upload.fail(new ExpectedError("The upload stalled"));
  await eventually(async () => (await row()).isMediaUploadingFailed).toBe(true);
  expect(await ada.discardMessage(await row())).toBe(false);

  const adas = await openChatWith(ada, ben);
  // `finishNext` ends the upload that the resend starts, so the two run together. If the resend
  // were awaited first, nobody would end its upload.
  await Promise.all([adas.resend(await row()), finishNext()]);
  expect((await row()).isMsgSent).toBe(true);
  await ben.goOnline();
  await ada.messagesService.sendText({ to: ben.userNumber, text: "Nice?" });
  await eventually(() => shownOn(ben, ada)).toHaveLength(2);
  // Three rows are the texts "Look" and "Nice?" and the photo once. A second copy of the photo
  // would make four.
  expect(await ben.dbService.getMessagebyChatId(chatOf(ada, ben))).toHaveLength(3);
});

test("a photo that has arrived doesn't show as failed when its second upload fails", async () => {
  const { ada, ben, upload, row } = await photoUploadedTwice();
  await ben.goOnline();
  await eventually(async () => (await row()).isMsgSent).toBe(true);
  upload.fail(new ExpectedError("The upload stalled"));
  // Waiting for the failure to be noted on this device shows that it has been taken in. Without
  // that, the next check could pass merely because it came too early.
  await eventually(async () => ada.hasFailedHere(await row())).toBe(true);
  expect(ada.hasFailed(await row())).toBe(false);
});

test("what the friend's phone couldn't read goes again from any device, and stands once on each", async () => {
  const { ada, ben } = await twoPhones();
  const laptop = await ada.openSecondDevice();
  const phones = [ada, laptop];
  for (const phone of phones) await storeFriend(phone, ben);
  await ada.messagesService.sendText({ to: ben.userNumber, text: "Look" });
  await eventually(() => shownOn(laptop, ben)).toEqual([["Look", false]]);
  await eventually(() => shownOn(ben, ada)).toEqual([["Look", false]]);
  // Ben's phone gets the message but can't read it, and this has to show as a failure on both of
  // Ada's devices, not just on the one that sent it.
  const reading = vi.spyOn(ben.cryptoService, "decryptMessage").mockResolvedValue(null);
  await ada.messagesService.sendText({ to: ben.userNumber, text: "Lost" });
  for (const phone of phones) {
    await eventually(() => shownOn(phone, ben)).toEqual([
      ["Look", false],
      ["Lost", true],
    ]);
  }
  reading.mockRestore();
  await laptop.messagesService.sendText({ to: ben.userNumber, text: "Found" });
  for (const phone of phones) {
    await eventually(() => shownOn(phone, ben)).toEqual([
      ["Look", false],
      ["Lost", true],
      ["Found", false],
    ]);
  }
  const laptops = await openChatWith(laptop, ben);
  const lost = laptops.get().messages.find(({ content }) => content === "Lost");
  await laptops.resend(lost ?? expect.fail("It has gone"));
  for (const phone of [ben, ...phones]) {
    const partner = phone === ben ? ada : ben;
    // "Lost" stood before "Found" and now stands after it, so the message has taken a later time.
    // It stands there once, with no failed copy left in its old place.
    await eventually(() => shownOn(phone, partner)).toEqual([
      ["Look", false],
      ["Found", false],
      ["Lost", false],
    ]);
  }
});

test("what is tried again leaves, though another of the friend's devices can't read its first copy", async () => {
  const { server, ada, ben } = await twoPhones();
  const laptop = await ben.openSecondDevice();
  await storeFriend(laptop, ada);
  await ada.messagesService.sendText({ to: ben.userNumber, text: "Look" });
  await eventually(() => shownOn(laptop, ada)).toEqual([["Look", false]]);
  await caughtUp(server, laptop);
  await laptop.goOffline();
  // The laptop is offline but is blinded as well, so that it fails on the first copy when it
  // returns.
  const blind = [ben, laptop].map((phone) =>
    vi.spyOn(phone.cryptoService, "decryptMessage").mockResolvedValue(null),
  );
  const adas = await openChatWith(ada, ben);
  await adas.send("Lost");
  const lost = ["Lost", true];
  await eventually(() => shownOn(ada, ben)).toContainEqual(lost);

  await ada.goOffline();
  await adas.reload();
  await adas.resend(newestOf(adas));
  await laptop.goOnline();
  await caughtUp(server, laptop);
  // The laptop's failure with the first copy has to be told while Ada's new try is still waiting.
  // Only then can its report meet a message that is already marked for sending again.
  await allTold(laptop);
  // Both devices must be able to read again before Ada goes online, or the new copy would fail
  // like the first.
  for (const reading of blind) reading.mockRestore();
  await ada.goOnline();
  for (const phone of [ben, laptop]) {
    await eventually(() => shownOn(phone, ada)).toContainEqual(["Lost", false]);
  }
  await eventually(() => shownOn(ada, ben)).not.toContainEqual(lost);
});

test("a group's message that was refused goes again under its id, though the answer is lost", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  // Here the refusal comes from the server's own rule and not from a spoiled answer: Ben is no
  // admin, so his message isn't taken.
  await ada.groupActions.setWhoCanPost(groupId, WHOCANPOSTINGROUP.ADMIN_ONLY);
  const { message, sent } = await ben.groupActions.write({ groupId, text: "Hello" });
  expect(await sent).toBe(false);
  const isWell = async () => (await ben.dbService.getMessagebyCreated(message))?.isMessageDelivered;
  expect(await isWell()).toBe(false);
  await ada.groupActions.setWhoCanPost(groupId, WHOCANPOSTINGROUP.EVERYONE);

  const { emitResendMessage } = ben.messageGroupSrv;
  const mend = spoilAnswers(ben, "unheard");
  // The server has taken the message by now, and the lost answer reaches the caller as an error.
  // The next call therefore repeats something that the group already has.
  await expect(emitResendMessage(message)).rejects.toThrow("The line is gone");
  mend();
  await emitResendMessage(message);
  for (const phone of [ada, cleo, ben]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["Hello"]);
  }
  expect(await isWell()).toBe(true);
});

test("what was erased for everybody before it could leave isn't taken for sent when it is tried again", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  await ben.goOffline();
  const { message } = await ben.groupActions.write({ groupId, text: "Hello" });
  await ada.groupActions.removeMember(groupId, ben.userNumber);
  await ben.goOnline();
  const row = () => ben.dbService.getMessagebyCreated(message);
  // The failed delivery has to be on Ben's row before Ada erases, so that the message is older
  // than the erasure and has not left.
  await eventually(row).toMatchObject({ isMessageDelivered: false });
  await ada.groupActions.eraseAllForEveryone(groupId);
  await ada.groupActions.invite(groupId, [ben.userNumber]);
  await joinWhenInvited(ben, groupId);
  await expect(ben.messageGroupSrv.emitResendMessage(message)).rejects.toThrow("refused");
  expect(await row()).toMatchObject({ isMsgSent: false, isMessageDelivered: false });
});

test("nor is what a friend has erased for both during a block", async () => {
  const { ada, ben, adas } = await refusedHello();
  await ada.messagesService.justBlockUser(ben);
  await ben.eraseChatForEveryone(chatOf(ada, ben));
  await allTold(ben);
  await ada.apiService.unblockFriend({ friendNumber: ben.userNumber });
  await ada.getChangedFriend(ben.userNumber);
  const asking = vi.spyOn(ada.socketService, "askServer");
  await adas.reload();
  await adas.resend(newestOf(adas));
  // Shows that the message was really tried again. Otherwise the failure mark below could just be
  // left over from the first refusal.
  expect(asking).toHaveBeenCalledWith(EScoketEvents.chatConfig, expect.anything());
  expect(await shownOn(ada, ben)).toEqual([["Hello", true]]);
});
