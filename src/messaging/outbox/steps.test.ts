import { standIn } from "@testing/engines";
import { chatOf, eventually, load, rowsOf, say, textsOf } from "@testing/phones/chatting";
import { openFriends, openServer } from "@testing/phones/messenger";
import { describe, expect, it, vi } from "vitest";
import { EMsgTypes } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { recordFrom } from "@/wire/json";
import { messageFrom } from "@/wire/records/message";
import type { GroupEngine, MediaEngine, Upload } from "../engines";
import type { Recipient } from "./sealer";

const GROUP = "group_1";
const GROUP_EVENT = "standInGroupEvent";

/**
 * Puts the exports of these modules on the phone itself, hence `ada.sendInOrder` and
 * `ada.mediaEngine`.
 */
const loadSteps = async () => ({
  ...(await load()),
  ...(await import("../engines")),
  ...(await import("../send/erase")),
  ...(await import("./queue")),
});

interface Job {
  key: string;
  signal: AbortSignal;
  finish(upload: Upload): void;
  fail(error: unknown): void;
}

/** A media engine whose uploads last until the test ends them. */
function standInMedia() {
  const jobs: Job[] = [];
  const discarded: string[] = [];
  const media: Partial<MediaEngine> = {
    // The promise's own resolve and reject are kept as `finish` and `fail`, so an upload stays
    // open until a test calls one of them.
    upload: (_message, job) => new Promise((finish, fail) => jobs.push({ ...job, finish, fail })),
    discard: async (address) => discarded.push(address),
  };
  // Counts uploads in the order they start, repeats included: with one picture, `job(1)` is its
  // second try.
  const job = (index: number) => vi.waitUntil(() => jobs[index], { timeout: 20_000 });
  return { media, jobs, job, discarded };
}

/** A group engine that "encrypts" by putting its key in front. */
function standInGroups() {
  // An object, because `fileKey` and `seal` read the key at the time of the call. A test that sets
  // `group.key` changes it for whatever is sealed from then on: "one" becomes "k1:one" before and
  // "k2:one" after.
  const group = { key: "k1" };
  const members: Recipient = {
    fileKey: async () => group.key,
    seal: async ({ type, content }) => ({
      eventName: GROUP_EVENT,
      envelope: { type, content: `${group.key}:${content}` },
    }),
  };
  const groups: Partial<GroupEngine> = {
    atHand: async () => members,
    reach: async () => members,
  };
  return { groups, group };
}

async function setUp() {
  const server = await openServer();
  const { ada, ben } = await openFriends(server, { load: loadSteps });
  await say(ada, ben, "hello");
  const standIns = { ...standInMedia(), ...standInGroups() };
  standIn(ada.mediaEngine, standIns.media);
  standIn(ada.groupEngine, standIns.groups);

  // The server doesn't know this group, so the test answers for it.
  const toGroup: unknown[] = [];
  // Kept from before the spy, so that questions about the pair's chat still reach the test server.
  const { askServer } = ada.socketService;
  const asked = vi.spyOn(ada.socketService, "askServer").mockImplementation(async (name, data) => {
    if (name !== GROUP_EVENT) return askServer(name, data);
    // A question rejected by `mockRejectedValueOnce` doesn't get here. So `toGroup` lists what was
    // accepted, while the spy's own calls include the failed ones.
    toGroup.push(recordFrom(data).content);
    return { status: "ok", type: "msg_saved" };
  });

  async function write(chatId: string, type: string, content: string, more = {}) {
    const account = ada.userNumber;
    const created = String(ada.getUniqueMessageTime());
    const own = { conversationId: chatId, created, time: created, user: account, isMine: true };
    const message = messageFrom({ ...own, type, content, ...more });
    // The row has to be stored first, since the queue reads it from the database before it sends.
    await ada.dbService.addMessage(message);
    const route = { account, chatId };
    // Turned into true or false, so a test can let a sending fail and look at the outcome later
    // without an unhandled rejection.
    const sent = ada.sendInOrder(route, message).then(
      () => true,
      () => false,
    );
    return { message, route, sent, row: () => ada.dbService.getMessagebyCreated(message) };
  }
  const picture = (chatId = chatOf(ada, ben)) =>
    write(chatId, EMsgTypes.image, JSON.stringify({ path: "Yarvo/a.jpg", text: "look" }));
  const stored = (name: string) => ({
    address: `${ben.globalState.apiUrls.fileUploader}/${name}`,
    fileUrl: name,
  });

  /** The pictures that Ada has handed to the server, as Ben can read them. */
  async function picturesSent() {
    // Ada's record of Ben holds the secret with which his phone can open what she has sealed for
    // him.
    const secretKey = (await ada.dbService.getFriendByNumber(ben.userNumber))?.secretKey ?? "";
    const messages = asked.mock.calls.map(([, data]) => recordFrom(recordFrom(data).message));
    const read = async ({ content, fileUrl }: Record<string, unknown>) => ({
      ...recordFrom(
        await ben.cryptoService.decryptMessage({
          payload: String(content),
          secretKey,
          userNumber: ben.userNumber,
        }),
      ),
      fileUrl,
    });
    return Promise.all(messages.filter(({ type }) => type === EMsgTypes.image).map(read));
  }
  return { ada, ben, ...standIns, toGroup, asked, write, picture, stored, picturesSent };
}

describe("preparing", () => {
  it("holds back no text, and sends the address with the caption as it is by then", async () => {
    const { ada, ben, job, jobs, picture, stored, picturesSent } = await setUp();
    const { message, sent, row } = await picture();
    const upload = await job(0);
    await say(ada, ben, "behind it");
    await eventually(() => textsOf(ben, ada)).toEqual(["hello", "behind it"]);

    // This run meets a picture whose upload is still open and must not start a second one, hence
    // the single job at the end.
    const overlappingRun = ada.messagesService.checkPendingInSentStateMessageAndStartSendingThem();
    // The edit is stored before the upload ends. The row is read again after that, so the new
    // caption leaves with the address.
    await ada.messagesService.addEditMessage(message, "look here");
    upload.finish(stored("f1"));
    await overlappingRun;

    expect(await sent).toBe(true);
    expect(jobs).toHaveLength(1);
    const path = stored("f1").address;
    expect(await picturesSent()).toEqual([{ path, text: "look here", fileUrl: "f1" }]);
    expect(await row()).toMatchObject({ isMsgSent: true, isMediaUploaded: true });
    // The address goes into what is sent. The stored row keeps the path of the file on the phone.
    expect((await row())?.content).toContain("a.jpg");
  });

  it.each(["for everyone", "for me", "with its chat"])("ends on erasing it %s", async (how) => {
    const { ada, job, discarded, picture, stored, picturesSent } = await setUp();
    const { message, route, sent } = await picture();
    const upload = await job(0);
    if (how === "with its chat") await ada.dbService.deleteConversationsbyId(route.chatId);
    else await (how === "for me" ? ada.eraseForMe : ada.eraseForEveryone)(route, [message.created]);
    // The erasure has to reach the upload as an abort before the test finishes it. That covers a
    // file that arrives although nobody wants it any more: it is discarded, and no message
    // follows.
    await eventually(() => upload.signal.aborted).toBe(true);

    // The last bytes were already out.
    upload.finish(stored("f1"));
    expect(await sent).toBe(false);
    expect(discarded).toEqual([stored("f1").address]);
    expect(await picturesSent()).toEqual([]);
  });

  it("marks a failed upload, which the next run repeats; a lost answer repeats none", async () => {
    const { ada, ben, job, jobs, asked, picture, stored } = await setUp();
    const { sent, row } = await picture();
    (await job(0)).fail(new ExpectedError("The upload stalled"));
    expect(await sent).toBe(false);
    expect(await row()).toMatchObject({ isMsgSent: false, isMediaUploadingFailed: true });

    const run = ada.messagesService.checkPendingInSentStateMessageAndStartSendingThem();
    const second = await job(1);
    // Set once the second upload is open, so the rejection hits the question that follows it, the
    // one carrying the picture.
    asked.mockRejectedValueOnce(new ExpectedError("No answer came"));
    second.finish(stored("f2"));
    await run;
    expect((await row())?.isMsgSent).toBe(false);

    // The text takes the waiting picture along ahead of it. Its file is already uploaded, so there
    // are still two jobs. The three rows are "hello", the picture and this text.
    await say(ada, ben, "and now");
    expect(await row()).toMatchObject({ isMsgSent: true, isMediaUploadingFailed: false });
    expect(jobs).toHaveLength(2);
    expect(await rowsOf(ada, ben)).toHaveLength(3);
  });

  it("lets no photo pass one before it, unless that can't go", async () => {
    const { ada, ben, job, picture, stored, picturesSent } = await setUp();
    const photos = [await picture(), await picture(), await picture()];
    const [first, second, third] = [await job(0), await job(1), await job(2)];
    third.finish(stored("f3"));
    second.finish(stored("f2"));
    await say(ada, ben, "behind them");
    // The second and third photo are ready but wait for the first, whose upload is open. The text
    // didn't have to wait.
    expect(await picturesSent()).toEqual([]);

    // A failed upload no longer holds back the others. They leave in the order they were written,
    // "f2" before "f3", though "f3" was finished first.
    first.fail(new ExpectedError("The upload stalled"));
    expect(await Promise.all(photos.map(({ sent }) => sent))).toEqual([false, true, true]);
    expect(await picturesSent()).toMatchObject([{ fileUrl: "f2" }, { fileUrl: "f3" }]);
  });

  it("sends the key of a companion file after the file", async () => {
    const { ada, job, write, stored, toGroup } = await setUp();
    const emitted = vi.spyOn(ada.socketService, "emitSocketEvent");
    const file = await write(GROUP, EMsgTypes.vemmoMediaFile, "/f", { vemmoMeta: "secret" });
    (await job(0)).finish(stored("f1"));
    await file.sent;

    expect(toGroup).toEqual([`k1:${stored("f1").address}`]);
    // `created` is that of the file's message, which ties the key to it. This event is emitted
    // instead of asked, so `toGroup` holds the file alone.
    const content = `k1:${JSON.stringify({ key: "secret", created: file.message.created })}`;
    expect(emitted).toHaveBeenCalledWith(GROUP_EVENT, { type: EMsgTypes.vemmoMeta, content });
  });
});

describe("sealing", () => {
  it("takes a group's rows down the same road: in order, once, and again after a failure", async () => {
    const { ada, asked, toGroup, write } = await setUp();
    // Takes the next question, which is the one for "one", and leaves that row unsent.
    asked.mockRejectedValueOnce(new ExpectedError("No answer came"));
    const first = await write(GROUP, EMsgTypes.text, "one");
    expect(await first.sent).toBe(false);

    // The run and the sending of "two" both find "one" waiting. They take turns in the chat, so it
    // goes out a single time and ahead of "two".
    const run = ada.messagesService.checkPendingInSentStateMessageAndStartSendingThem();
    await Promise.all([(await write(GROUP, EMsgTypes.text, "two")).sent, run]);
    expect(toGroup).toEqual(["k1:one", "k1:two"]);
    expect((await first.row())?.isMsgSent).toBe(true);
  });

  it("uploads anew when the key has changed meanwhile", async () => {
    const { job, group, toGroup, discarded, write, stored } = await setUp();
    const { sent } = await write(GROUP, EMsgTypes.voice, "Yarvo/a.m4a");
    const underOldKey = await job(0);
    // Changed while the file is on its way under "k1". When that upload ends, its key is outdated,
    // and `uploadAndSend` starts over with "k2". The group gets the second address, and the first
    // file is discarded.
    group.key = "k2";
    underOldKey.finish(stored("old"));
    const underNewKey = await job(1);
    underNewKey.finish(stored("new"));

    expect(await sent).toBe(true);
    expect([underOldKey.key, underNewKey.key]).toEqual(["k1", "k2"]);
    expect(toGroup).toEqual([`k2:${stored("new").address}`]);
    expect(discarded).toEqual([stored("old").address]);
  });
});
