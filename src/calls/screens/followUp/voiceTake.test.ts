import type { TestServer } from "@testing/network/server";
import { ok } from "@testing/phones/accounts";
import { eventually, load as loadChatter, rowsOf } from "@testing/phones/chatting";
import { openMessenger, openServer, storeFriend } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";
import { createChatID } from "@/wire/chatId";
import { ECALLSTATES, EMsgTypes } from "@/wire/enums";
import { friendProfileFrom } from "@/wire/records/friend";

const BENS = "222222222";

async function load() {
  const { globalState } = await import("@/core/globalState");
  const { prefs } = await import("@/core/prefs");
  const { incomingCallChannel } = await import("@/core/channels");
  const { emitLocalEvent } = await import("@/core/events");
  const { createVoiceTake } = await import("./voiceTake");
  const { getPendingMediaUpdatesAndProcessThem } = await import("@/messaging/files/localFiles");
  return {
    ...(await loadChatter()),
    ...(await import("./leave")),
    ...(await import("@/core/alerts")),
    globalState,
    prefs,
    incomingCallChannel,
    emitLocalEvent,
    createVoiceTake,
    getPendingMediaUpdatesAndProcessThem,
  };
}

async function recording(partner = BENS, server?: TestServer) {
  const ada = await openMessenger(server ?? (await openServer()), "Ada", { load });
  const { acts, answers } = ada.device;
  answers.recordedMs = 3000;
  const take = ada.createVoiceTake(partner);
  const microphone = () => acts.findLast(([what]) => what === "microphone")?.[1];
  async function record(): Promise<void> {
    await take.record();
    await eventually(microphone).toBe("on");
  }
  const stored = async (phone = ada.device) =>
    (await phone.files.list(ada.globalState.directoryUrl)).filter(({ name }) =>
      name.endsWith("m4a"),
    );
  const draft = () =>
    ada.prefs.voiceDraft.of(createChatID(ada.userNumber, partner), ada.userNumber);
  await record();
  return { ada, take, record, microphone, stored, draft };
}

test("a recording that is deleted while it is being stored leaves no file, and the next one stays", async () => {
  const { ada, take, record, stored } = await recording();
  const write = ada.device.files.write.bind(ada.device.files);
  let goOn = () => {};
  vi.spyOn(ada.device.files, "write").mockImplementationOnce(async (...file) => {
    await new Promise<void>((resolve) => {
      goOn = resolve;
    });
    return write(...file);
  });
  const stopping = take.stop();
  expect(take.get().phase).toBe("storing");
  take.discard();
  await record();
  await take.stop();
  goOn();
  await stopping;
  expect(take.get()).toMatchObject({ phase: "ready", seconds: 3 });
  await eventually(async () => (await stored()).map(({ path }) => path)).toEqual([take.get().path]);
});

test("a call that comes meanwhile leaves the recording as the chat's only draft", async () => {
  const { ada, take, record, microphone, stored, draft } = await recording();
  for (let count = 0; count < 2; count++) {
    if (count > 0) await record();
    ada.emitLocalEvent(ada.incomingCallChannel, {
      friendId: "333333333",
      otherUser: { userNumber: "333333333", userName: "Eve", imageUrl: "" },
      isAudioCall: true,
      isReceivingCall: true,
      id: "1",
    });
    expect(microphone()).toBe("off");
    await take.leave();
    const [file, ...others] = await stored();
    expect(others).toEqual([]);
    expect(draft().get()).toMatchObject({ path: file?.path, recordTimer: "0:03" });
  }
  await ada.getPendingMediaUpdatesAndProcessThem();
  expect(await stored()).toHaveLength(1);
});

test("a recording goes with the next start if the app is killed before it is sent", async () => {
  const { ada, take, stored } = await recording();
  await take.stop();
  expect(await stored()).toHaveLength(1);
  const later = await ada.restart();
  expect(await stored(later.device)).toHaveLength(1);
  await later.getPendingMediaUpdatesAndProcessThem();
  expect(await stored(later.device)).toEqual([]);
});

test("what is sent is a message at once, and the chat's draft where no more may be written", async () => {
  const server = await openServer();
  const ben = await openMessenger(server, "Ben", { load });
  await ok(ben.apiService.updateUser({ allowMessages: ECALLSTATES.ALLOW_EVERYONE }));
  const { ada, take, record, stored, draft } = await recording(ben.userNumber, server);
  await storeFriend(ada, ben);
  const bens = friendProfileFrom({ ...(await ada.dbService.getFriendByNumber(ben.userNumber)) });
  const leave = async () => {
    await take.stop();
    ada.leaveVoice(bens, take);
  };
  const types = async () => (await rowsOf(ada, ben)).map(({ type }) => type);

  // No chat ever comes to the front here.
  await leave();
  await eventually(types).toEqual([EMsgTypes.voice]);
  expect((await rowsOf(ada, ben))[0]?.metaData).toMatchObject({ voiceDuration: "0:03" });

  // A stranger takes three messages before he answers.
  for (const text of ["One", "Two"]) await ada.sendText({ to: ben.userNumber, text });
  await record();
  await leave();
  await eventually(() => draft().get().recordTimer).toBe("0:03");
  await eventually(() => ada.alertRequests.get()).toMatchObject([
    { message: expect.stringContaining("again") },
  ]);
  await ada.getPendingMediaUpdatesAndProcessThem();
  expect(await stored()).toHaveLength(2);
  expect(await types()).toHaveLength(3);
});
