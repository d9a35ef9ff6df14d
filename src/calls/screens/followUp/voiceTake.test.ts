/*
 * Tests a voice take from the microphone to its end as a draft, a message or nothing, on simulated
 * phones. Each test begins with recording(), which opens one phone and returns with the take
 * already running. The tests then stop, leave or discard it, and compare the take's phase with the
 * stored sound files, the chat's draft and the message rows. Much of the work goes on in the
 * background, so results are awaited with eventually() wherever no promise is at hand.
 */
import type { TestServer } from "@testing/network/server";
import { watchOutputs } from "@testing/outputs";
import { ok } from "@testing/phones/accounts";
import { chatOf, eventually, load as loadChatter, rowsOf } from "@testing/phones/chatting";
import { befriend, openMessenger, openServer, storeFriend } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";
import { createChatID } from "@/wire/chatId";
import { ECALLSTATES, EMsgTypes } from "@/wire/enums";
import { friendProfileFrom } from "@/wire/records/friend";

/**
 * The default partner. Tests that need a real account at the other end pass its number and the
 * server instead.
 */
const BENS = "222222222";

/**
 * The imports stand inside the function, so the modules are loaded when openMessenger runs it and
 * not with this test file. What it returns is then found on the phone object, as in
 * ada.createVoiceTake.
 */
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
    ...(await import("@/messaging/control/chats/erasing")),
    ...(await import("@/messaging/control/ports")),
    ...(await watchOutputs()),
    globalState,
    prefs,
    incomingCallChannel,
    emitLocalEvent,
    createVoiceTake,
    getPendingMediaUpdatesAndProcessThem,
  };
}

/**
 * The device reports 3000 ms for a recording, which the tests meet again as 3 seconds and as
 * "0:03".
 */
async function recording(partner = BENS, server?: TestServer) {
  const ada = await openMessenger(server ?? (await openServer()), "Ada", { load });
  const { acts, answers } = ada.device;
  answers.recordedMs = 3000;
  const take = ada.createVoiceTake(partner);
  // The last entry counts, because the device lists every switching on and off in order.
  const microphone = () => acts.findLast(([what]) => what === "microphone")?.[1];
  async function record(): Promise<void> {
    await take.record();
    await eventually(microphone).toBe("on");
  }
  // Takes the phone as an argument, since after a restart the files have to be read through the
  // new one.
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
  // Bound before the spy replaces it, so the delayed write can still reach the real one.
  const write = ada.device.files.write.bind(ada.device.files);
  // Replaced by the resolver once the held write begins. Only the first write is held; the second
  // recording's goes straight through.
  let goOn = () => {};
  vi.spyOn(ada.device.files, "write").mockImplementationOnce(async (...file) => {
    await new Promise<void>((resolve) => {
      goOn = resolve;
    });
    return write(...file);
  });
  const stopping = take.stop();
  // Checked without waiting: stop() reaches the storing phase before its first await.
  expect(take.get().phase).toBe("storing");
  take.discard();
  await record();
  const stoppingNext = take.stop();
  // The first write ends only now, when discard() and the next record() have raised the turn. Its
  // result must not touch the state of the second recording, whose file is the only one to remain.
  goOn();
  await Promise.all([stopping, stoppingNext]);
  expect(take.get()).toMatchObject({ phase: "ready", seconds: 3 });
  await eventually(async () => (await stored()).map(({ path }) => path)).toEqual([take.get().path]);
});

test("a call that comes meanwhile leaves the recording as the chat's draft, which no later one replaces", async () => {
  const { ada, take, microphone, stored, draft } = await recording();
  ada.emitLocalEvent(ada.incomingCallChannel, {
    friendId: "333333333",
    otherUser: { userNumber: "333333333", userName: "Eve", imageUrl: "" },
    isAudioCall: true,
    isReceivingCall: true,
    id: "1",
  });
  // Also checked at once, as the call needs the microphone and can't wait for the file to be
  // stored.
  expect(microphone()).toBe("off");
  await take.leave();
  const [file] = await stored();
  expect(draft().get()).toMatchObject({ path: file?.path, recordTimer: "0:03" });

  const [ben, eve] = [BENS, "333333333"].map((userNumber) => friendProfileFrom({ userNumber }));
  expect(ben && ada.mayLeaveVoice(ben)).toBe(false);
  expect(eve && ada.mayLeaveVoice(eve)).toBe(true);
  // Without an alert, the false above comes from the waiting draft and not from a refusal, which
  // would have been shown.
  expect(ada.alertRequests.get()).toEqual([]);
});

// Nobody calls leave() here: stop() alone has to write the draft along with the file.
test("a finished recording is the chat's draft even if the app is killed before anybody leaves it", async () => {
  const { ada, take, stored } = await recording();
  await take.stop();
  const later = await ada.restart();
  await later.getPendingMediaUpdatesAndProcessThem();
  const [file] = await stored(later.device);
  // Read from the restarted phone's preferences, because draft() still looks at those of the
  // earlier run.
  const draft = later.prefs.voiceDraft.of(createChatID(ada.userNumber, BENS), ada.userNumber);
  expect(file && draft.get().path).toBe(file?.path);
});

test("on a full phone a recording can be kept once there is room, or discarded", async () => {
  const { ada, take, record, stored, draft } = await recording();
  const isAsked = () => eventually(ada.alerts).toEqual([expect.stringContaining("room")]);
  for (const answer of ["Try again", "Discard"]) {
    ada.device.setDiskFull(true);
    // Not awaited yet, since stop() stays pending until the question about room is answered.
    const stopping = take.stop();
    await isAsked();
    // A lock closes the question, and nobody has answered it.
    ada.alertService.dismissAll();
    await isAsked();
    ada.device.setDiskFull(false);
    ada.press(answer);
    await stopping;
    const isKept = answer === "Try again";
    expect(take.get().phase).toBe(isKept ? "ready" : "idle");
    // Trying again leaves one file and a draft, [1, true]. Discarding leaves neither, [0, false].
    expect([(await stored()).length, draft().isStored()]).toEqual([isKept ? 1 : 0, isKept]);
    take.discard();
    await eventually(stored).toEqual([]);
    // The next round needs a running take, and record() does nothing unless the phase is idle,
    // hence the discard before it.
    if (isKept) await record();
  }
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
    // leaveVoice() returns no promise, so the callers watch the rows and the draft instead.
    ada.leaveVoice(bens, take);
  };
  const types = async () => (await rowsOf(ada, ben)).map(({ type }) => type);

  // No chat ever comes to the front here.
  const noted = vi.fn(() => draft().get().message);
  const { inOneCommit } = ada.dbService;
  const storing = vi.spyOn(ada.dbService, "inOneCommit").mockImplementation((change) => {
    noted();
    return inOneCommit(change);
  });
  await leave();
  await eventually(types).toEqual([EMsgTypes.voice]);
  storing.mockRestore();
  // Else an app that is killed now would have the note twice.
  expect(noted).toHaveReturnedWith((await rowsOf(ada, ben))[0]?.created);
  expect((await rowsOf(ada, ben))[0]?.metaData).toMatchObject({ voiceDuration: "0:03" });

  // A stranger takes three messages before he answers.
  for (const text of ["One", "Two"]) await ada.sendText({ to: ben.userNumber, text });
  // The voice message, "One" and "Two" make three, so this fourth one is refused and has to stay
  // as the draft.
  await record();
  await leave();
  await eventually(() => draft().get().recordTimer).toBe("0:03");
  await eventually(() => ada.alertRequests.get()).toMatchObject([
    { message: expect.stringContaining("again") },
  ]);
  await ada.getPendingMediaUpdatesAndProcessThem();
  // One file belongs to the message that was sent and one to the draft. Processing the pending
  // files may remove neither.
  expect(await stored()).toHaveLength(2);
  expect(await types()).toHaveLength(3);
});

test("a voice that its owner disguises isn't sent as it is, and only he ends the disguise", async () => {
  const server = await openServer();
  const ben = await openMessenger(server, "Ben", { load });
  const { ada, take, draft } = await recording(ben.userNumber, server);
  await befriend(ada, ben);
  await (await ada.sendText({ to: ben.userNumber, text: "Hello" })).sent;
  const chatId = chatOf(ada, ben);
  const rows = () => rowsOf(ada, ben);
  const filter = () => ada.dbService.getVoiceFilterName(chatId);
  await ada.dbService.saveVoiceFilter("Hacker Filter", chatId);

  // The partner's erasing takes the conversation away but must leave the voice filter, which this
  // account chose.
  await ben.eraseChatForEveryone(chatId);
  await eventually(() => ada.dbService.getConversationsbyId(chatId)).toBeNull();
  expect(await filter()).toBe("Hacker Filter");
  const opened = vi.spyOn(ada.controlPorts, "openQuickChat");
  await take.stop();
  ada.leaveVoice(friendProfileFrom({ userNumber: ben.userNumber }), take);
  // The chat is opened only after take.leave() has finished, so this call shows that the decision
  // to send or keep has been made.
  await eventually(() => opened.mock.calls).toHaveLength(1);
  expect([await rows(), draft().get().recordTimer]).toEqual([[], "0:03"]);

  // A new message brings the conversation back, and it has to take up the filter that outlived the
  // old one.
  await ada.sendText({ to: ben.userNumber, text: "Hello again" });
  expect(await ada.dbService.getConversationsbyId(chatId)).toMatchObject({
    voiceFilter: "Hacker Filter",
  });
  await ada.eraseChatForMe(chatId);
  expect(await filter()).toBe("None");
});
