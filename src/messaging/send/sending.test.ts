/*
 * Runs two or three phones against one test server that all tests share, and judges sending, keys
 * and friend lookups by what the phones' databases, the sockets and the server's store hold
 * afterwards. Each test opens its own people, mostly as friends already, then writes through
 * `write` and waits with `toRead` or `toBeSent`. Arrivals happen in the background, so they are
 * polled, while `sent` tells how one attempt ended. A restart hands back another messenger, which
 * has to replace the old variable.
 */
import { expectFaults } from "@testing/faults";
import { startTestServer } from "@testing/network/server";
import { befriend, type Messenger, openMessenger, storeFriend } from "@testing/phones/messenger";
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { createChatID } from "@/wire/chatId";
import { ECALLSTATES, EConvoType, EMsgTypes, EScoketEvents } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { isRecord } from "@/wire/json";

/**
 * The import runs when a phone is opened, not when the tests load, and the spread makes a plain
 * object of the module's exports.
 */
const load = async () => ({ ...(await import("@/messaging")) });
type Person = Messenger<Awaited<ReturnType<typeof load>>>;

let server: Awaited<ReturnType<typeof startTestServer>>;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.stop());

/**
 * The phones open one after the other, because each array element is awaited before the next
 * begins.
 */
async function twoStrangers(): Promise<[Person, Person]> {
  return [
    await openMessenger(server, "Ada", { load }),
    await openMessenger(server, "Ben", { load }),
  ];
}

async function twoFriends(): Promise<[Person, Person]> {
  const people = await twoStrangers();
  await befriend(...people);
  return people;
}

/**
 * Both phones file the chat under the same id, so the order of the two people doesn't matter to
 * the tests.
 */
const chatOf = (a: Person, b: Person) => createChatID(a.userNumber, b.userNumber);

/**
 * Resolves once the text is stored. Whether it also left is in the `sent` promise of the result,
 * which has to be awaited separately.
 */
const write = (from: Person, to: Person, text: string) =>
  from.messagesService.sendText({ to: to.userNumber, text });

/** In the order in which `reader`'s phone stored them. */
async function texts(reader: Person, other: Person) {
  // Rows of other types, such as notices, are left out. An erased text still counts, with empty
  // content.
  const rows = await reader.dbService.getMessagebyChatId(chatOf(reader, other));
  return rows.filter(({ type }) => type === EMsgTypes.text).sort((a, b) => a.id - b.id);
}

/**
 * Compares the whole list, so a text that is missing, doubled or out of order fails as well as a
 * wrong one.
 */
const toRead = (reader: Person, other: Person, expected: string[]) =>
  expect
    .poll(async () => (await texts(reader, other)).map(({ content }) => content))
    .toEqual(expected);

const toBeSent = (writer: Person, other: Person, expected: boolean[]) =>
  expect
    .poll(async () => (await texts(writer, other)).map(({ isMsgSent }) => isMsgSent))
    .toEqual(expected);

/** What `person` hands to the socket from now on, by event name. */
function watch(person: Person) {
  // Events leave by either method, so both are spied on. The spies have no implementation of their
  // own, and the real methods still run.
  const spies = (["askServer", "emitSocketEvent"] as const).map((way) =>
    vi.spyOn(person.socketService, way),
  );
  // Reads the calls made up to the moment it is called. Those of `askServer` come first, then
  // those of `emitSocketEvent`, so the list isn't in order of time.
  return (event: string) =>
    spies.flatMap(({ mock }) =>
      mock.calls.flatMap(([name, data]) => (name === event && isRecord(data) ? [data] : [])),
    );
}

/**
 * The same event also carries messages that aren't texts, which would spoil a count.
 */
const isText = ({ message }: Record<string, unknown>) =>
  isRecord(message) && message.type === EMsgTypes.text;

describe("sending a text", () => {
  it("creates a new chat once, keeps a burst in order, and shows the server none of it", async () => {
    const [ada, ben] = await twoFriends();
    const emitted = watch(ada);
    const burst = ["secret one", "secret two", "secret three", "secret four"];

    // All four begin before the chat exists, so each could try to create it. `sendText` stores
    // them one at a time for each chat.
    const stored = await Promise.all(burst.map((text) => write(ada, ben, text)));
    // A second run over the unsent rows while the first deliveries may still be going. A row taken
    // by both would push the count of text envelopes above four.
    const overlappingRun = ada.messagesService.checkPendingInSentStateMessageAndStartSendingThem();
    expect(await Promise.all(stored.map(({ sent }) => sent))).toEqual([true, true, true, true]);
    await overlappingRun;

    await toRead(ben, ada, burst);
    const creations = emitted(EScoketEvents.convoConfig).filter(
      (e) => e.type === EConvoType.CREATE,
    );
    expect(creations).toHaveLength(1);
    const envelopes = emitted(EScoketEvents.chatConfig);
    expect(envelopes.filter(isText)).toHaveLength(burst.length);
    // Each text of the burst begins with these words, so one search through the serialized
    // envelopes covers them all.
    expect(JSON.stringify(envelopes)).not.toContain("secret ");
  });

  it("lists a first message written offline at once, and sends it after a restart", async () => {
    let [ada, ben] = await twoFriends();
    await ada.goOffline();
    const first = await write(ada, ben, "first");
    const erased = await write(ada, ben, "never mind");
    await write(ada, ben, "second");

    // Being offline gives false, not a rejection: the text is stored, and only this attempt has
    // failed.
    expect(await first.sent).toBe(false);
    expect(await ada.dbService.getAllConversations()).toMatchObject([{ chatId: chatOf(ada, ben) }]);
    await toBeSent(ada, ben, [false, false, false]);
    // Erased while it still waits. The queue must pass over it, so Ben gets "first", "second" and
    // "third" but never this one.
    await ada.dbService.deleteMessagebyCreated(erased.message);

    ada = await ada.restart();
    await ada.goOnline();
    // Written before the queue has begun, and must not overtake it.
    await write(ada, ben, "third");

    await toRead(ben, ada, ["first", "second", "third"]);
    await toBeSent(ada, ben, [true, true, true]);
    expect(await ben.dbService.getConversationsbyId(chatOf(ada, ben))).not.toBeNull();
  });

  it("tries again by itself, and delivers once, when the server's answer was lost", async () => {
    const [ada, ben] = await twoFriends();
    // Sets the chat up beforehand, so that the single faked request below falls to the text
    // "once".
    await (await write(ada, ben, "hello")).sent;
    await ben.goOffline();
    // Taken before the spy is in place, so that the fake reaches the real method.
    const { askServer } = ada.socketService;
    // The request does reach the server and only the answer is lost, so the sender can't tell this
    // from a request that never arrived.
    vi.spyOn(ada.socketService, "askServer").mockImplementationOnce(async (...request) => {
      await askServer(...request);
      throw new ExpectedError("No answer came");
    });

    expect(await (await write(ada, ben, "once")).sent).toBe(false);
    // Nothing here starts the queue, so the second true has to come from a retry of its own.
    await toBeSent(ada, ben, [true, true]);
    await write(ada, ben, "last");
    await ben.goOnline();
    // Had the server taken the retry for a new message, "once" would stand here twice.
    await toRead(ben, ada, ["hello", "once", "last"]);
  });

  it("starts a request with a stranger, and shows as failed what the server refuses", async () => {
    const [ada, ben] = await twoStrangers();
    await ben.apiService.updateUser({ allowMessages: ECALLSTATES.ALLOW_CONTACT_REQ });

    // Each attempt is awaited, so the third text meets a server that has already accepted two.
    for (const text of ["one", "two", "too many"]) await (await write(ada, ben, text)).sent;

    await toBeSent(ada, ben, [true, true, false]);
    // Unsent alone could mean waiting. The missing delivery mark is what shows the third as
    // failed.
    expect((await texts(ada, ben)).map((it) => it.isMessageDelivered)).toEqual([true, true, false]);
    await toRead(ben, ada, ["one", "two"]);
    const chatId = chatOf(ada, ben);
    expect((await ada.dbService.getConversationsbyId(chatId))?.isInFriendsSpam).toBe(true);
    expect((await ben.dbService.getConversationsbyId(chatId))?.isSpam).toBe(true);
  });

  it("brings back a chat that the friend erased for both", async () => {
    const [ada, ben] = await twoFriends();
    const chatId = chatOf(ada, ben);
    await write(ada, ben, "old");
    await toRead(ben, ada, ["old"]);
    await ben.corvelService.deleteSingleChat({ chatId });
    const erasure = { type: EConvoType.DELETEFOREVEYONE, conversation: { chatId } };
    // The call before this clears only Ben's own phone; this event carries the erasure to the
    // server and to Ada.
    await ben.socketService.emitAndWait(EScoketEvents.convoConfig, {
      ...erasure,
      to: ada.userNumber,
    });
    // Without this wait "new" might be written into the old chat, and nothing would have to be
    // brought back.
    await expect.poll(() => ada.dbService.getConversationsbyId(chatId)).toBeNull();

    await write(ada, ben, "new");
    await toRead(ben, ada, ["new"]);
    const members = server.store.conversations.find(ada.userNumber, chatId)?.members;
    // The erasure had marked the members as deleted on the server, and the new text has to lift
    // that for both.
    expect(members?.map(({ isDeleted }) => isDeleted)).toEqual([false, false]);
  });

  it("lets nothing leave by itself when a block is lifted", async () => {
    const [ada, ben] = await twoFriends();
    const { checkPendingInSentStateMessageAndStartSendingThem: sendAll } = ada.messagesService;
    const asking = vi.spyOn(ada.socketService, "askServer");
    // Fails every request as a lost connection would, so the text stays waiting and isn't refused.
    asking.mockRejectedValue(new ExpectedError("The line is gone"));
    const regretted = await write(ada, ben, "regretted");
    expect(await regretted.sent).toBe(false);
    await ada.messagesService.justBlockUser(ben);
    // From here on the requests are real again, so only the block can hold the texts back.
    asking.mockRestore();
    await sendAll();
    expect(await (await write(ada, ben, "written meanwhile")).sent).toBe(false);

    await ada.apiService.unblockFriend({ friendNumber: ben.userNumber });
    // This run would send both older texts if they were still waiting after the block.
    await sendAll();
    expect(await (await write(ada, ben, "later")).sent).toBe(true);
    await toRead(ben, ada, ["later"]);
    const marks = (await texts(ada, ben)).map(({ isMessageDelivered }) => isMessageDelivered);
    expect(marks).toEqual([false, false, true]);
  });

  it("leaves a picture unsent while nothing can upload it, and the text after it goes", async () => {
    const [ada, ben] = await twoFriends();
    // One second in the past puts the picture before the text that follows, where it could hold up
    // the queue.
    const created = String(Date.now() - 1000);
    const key = { conversationId: chatOf(ada, ben), created, user: ada.userNumber };
    const picture = { type: EMsgTypes.image, content: { path: "a.jpg" }, isMine: true };
    // Stored directly, without the usual way of sending, and with nothing but a local path as its
    // content.
    await ada.dbService.addMessage({ ...key, ...picture, time: created });

    expect(await (await write(ada, ben, "see")).sent).toBe(true);
    await ada.messagesService.checkPendingInSentStateMessageAndStartSendingThem();
    expect((await ada.dbService.getMessagebyCreated(key))?.isMsgSent).toBe(false);
  });

  it("carries an edit and an erasure made offline to the friend", async () => {
    const [ada, ben] = await twoFriends();
    const { message: typo } = await write(ada, ben, "helo");
    const { message: regret } = await write(ada, ben, "regret");
    await toRead(ben, ada, ["helo", "regret"]);

    await ada.goOffline();
    await ada.messagesService.addEditMessage(typo, "hello");
    // Returns no promise to wait for, unlike the edit above. Its effect shows only in what Ben
    // reads.
    ada.messagesService.emitMessageDeleteMessageArray(ben.userNumber, [regret.created]);
    await ada.goOnline();
    // The erased text keeps its row and its place, with empty content.
    await toRead(ben, ada, ["hello", ""]);
  });
});

describe("keys", () => {
  it("sends nothing without an agreed key, and never overwrites a good one with none", async () => {
    const [ada, ben] = await twoFriends();
    const emitted = watch(ada);
    // Reads the database anew at each call, so the values before and after can be compared.
    const keyOfBen = async () => (await ada.dbService.getFriendByNumber(ben.userNumber))?.secretKey;
    const agreed = await keyOfBen();
    // The server now gives an empty key for Ben. The lookup that follows must leave the agreed one
    // as it was.
    server.store.accounts.setPublicKey(ben.userNumber, "");

    await ada.messagesService.getFriendFromServer(ben.userNumber);
    expect(await keyOfBen()).toBe(agreed);

    // Now neither the phone nor the server has a key to offer, so the text has to wait and no
    // envelope may leave.
    await ada.dbService.updateFriend({ userNumber: ben.userNumber, secretKey: "" });
    expect(await (await write(ada, ben, "wait")).sent).toBe(false);
    expect(emitted(EScoketEvents.chatConfig).filter(isText)).toEqual([]);

    server.store.accounts.setPublicKey(ben.userNumber, ben.publicKey);
    // With Ben's key back on the server, this run has to agree on a secret again before it can
    // send the waiting row.
    await ada.messagesService.checkPendingInSentStateMessageAndStartSendingThem();
    await toRead(ben, ada, ["wait"]);
  });

  it("keeps the old pair until the server has the new one, and loses no message", async () => {
    let [ada, ben] = await twoFriends();
    await ben.goOffline();
    // Sealed for Ada's old key, but it reaches her only after she has changed to the new one.
    await write(ben, ada, "written before the change");

    await ada.goOffline();
    // Failing twice shows that a repeated attempt doesn't replace the pair in use either.
    for (const _attempt of [1, 2]) {
      await expect(ada.messageGroupSrv.initKeyChangeProcessV2()).rejects.toThrow();
    }
    expect(ada.corvelService.get().publicKey).toBe(ada.publicKey);

    ada = await ada.restart();
    await ada.goOnline();
    // Nobody asks for the change again: it has to finish by itself after the restart, once there
    // is a connection.
    await expect.poll(() => ada.corvelService.get().publicKey).not.toBe(ada.publicKey);
    await ada.messagesService.checkPendingInSentStateMessageAndStartSendingThem();
    // The replaced pair stays stored under a name of its own, as "written before the change" can't
    // be read without it.
    const old = ada.prefService.getEncryptedTokenSync(`old_Yarvo_${ada.userNumber}_keypair`);
    expect(JSON.parse(old ?? "")).toEqual({ publicKey: ada.publicKey, privateKey: ada.privateKey });

    await ben.goOnline();
    await toRead(ada, ben, ["written before the change"]);
    await write(ada, ben, "and after");
    await toRead(ben, ada, ["written before the change", "and after"]);
  });

  it("shows a message under an outdated key as not delivered, and resends it readably", async () => {
    const [ada, ben] = await twoFriends();
    await (await write(ada, ben, "hello")).sent;
    await toRead(ben, ada, ["hello"]);
    // Has the form of a key, 32 bytes as 64 hex digits, but isn't the one agreed with Ben, so he
    // can't read what it seals.
    await ada.dbService.updateFriend({ userNumber: ben.userNumber, secretKey: "ab".repeat(32) });

    const { message } = await write(ada, ben, "again");
    const isDelivered = async () =>
      (await ada.dbService.getMessagebyCreated(message))?.isMessageDelivered;
    await expect.poll(isDelivered).toBe(false);

    // A resend fetches Ben's record from the server first, which replaces the wrong key. The
    // message keeps its `created`, so `isDelivered` still finds it.
    await ada.messagesService.addMessage(message, { to: ben.userNumber, isResend: true });
    await toRead(ben, ada, ["hello", "again"]);
    expect(await isDelivered()).toBe(true);
  });

  it("gives both phones the same code to compare, which is not the key", async () => {
    const [ada, ben] = await twoFriends();
    const eve = await openMessenger(server, "Eve", { load });
    // Only Ada gets to know Eve, as a friend whose code must differ from Ben's.
    await storeFriend(ada, eve);
    const shown = await ben.messagesService.getAndFormatSharedKeyByNumber(ada.userNumber);
    const code = ben.cryptoService.hexToBytes(shown.keyInOriginalForm);

    // Twelve groups of five digits, 60 in all, parted by single spaces.
    expect(shown.keyInDecimal).toMatch(/^\d{5}( \d{5}){11}$/);
    expect(await ada.messagesService.getAndFormatSharedKeyByNumber(ben.userNumber)).toEqual(shown);
    const friend = await ben.dbService.getFriendByNumber(ada.userNumber);
    expect(shown.keyInOriginalForm).not.toBe(friend?.secretKey);
    await ada.messagesService.verifyFriendsSharedKey(ben.userNumber, code);
    // The code that has just passed for Ben must fail for Eve, or the check would accept anything.
    await expect(
      ada.messagesService.verifyFriendsSharedKey(eve.userNumber, code),
    ).rejects.toThrow();
  });
});

describe("friends", () => {
  it("asks once for a burst of lookups, and refuses a number that nobody has", async () => {
    const [ada, ben] = await twoStrangers();
    const asked = vi.spyOn(ada.apiService, "getUserReferral");
    // All three start before an answer can come, so they have to share one request.
    const lookups = [1, 2, 3].map(() => ada.messagesService.checkIfFriends(ben.userNumber));

    for (const { isFriend, user } of await Promise.all(lookups)) {
      // Even for a stranger the lookup agrees on a secret, 64 characters long.
      expect([isFriend, user.userAlias, user.secretKey.length]).toEqual([false, "Ben", 64]);
    }
    expect(asked).toHaveBeenCalledTimes(1);
    await expect(ada.messagesService.checkIfFriends("000000007")).rejects.toThrow(/not_exists/);
  });

  it("stores the rest of the sign-in list past a damaged record", async () => {
    expectFaults(/Storing a friend/);
    const [ada, ben] = await twoStrangers();
    const done = vi.fn();
    ada.subscribeTo(ada.EListners.syncLoadingStep, done);
    const { data } = await ada.apiService.getUserReferral(ben.userNumber);

    // The damaged record comes first, so giving up at it would leave Ben unstored.
    await ada.messagesService.processUserFriendsOnLogin([{ userNumber: null }, data]);

    expect((await ada.dbService.getFriendByNumber(ben.userNumber))?.secretKey).toHaveLength(64);
    // The step is still reported as done, although one record failed.
    expect(done).toHaveBeenCalledWith({ type: "contacts" });
  });
});
