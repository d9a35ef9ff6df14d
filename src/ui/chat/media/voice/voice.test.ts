/*
 * Runs voice notes and their playback on a test server with two messengers, Ben's and Ada's, and
 * checks what is left in Ada's files, draft, alerts and messages. `inChat` makes the two friends
 * and opens Ada's chat, so each test begins with a pair of its own. A test steers the device
 * through `answers` and reads back what it did from `acts`; an answer has to be set before the
 * step that uses it. Recording, filtering and storing end in their own time, hence the many waits
 * with `eventually`.
 */
import { watchOutputs } from "@testing/outputs";
import { chatOf, eventually } from "@testing/phones/chatting";
import { befriend, openMessenger, openServer } from "@testing/phones/messenger";
import { loadChats } from "@testing/phones/openChats";
import { expect, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { ECALLSTATES } from "@/wire/enums";

/**
 * `flags` is the `globalState` object itself and no copy, so a test reads the value that the note
 * code has set last.
 */
async function load() {
  const { setConcealing, setPinLockShown } = await import("@/core/appLock");
  const { getChatDraftValue } = await import("@/core/chats/drafts");
  const { globalState } = await import("@/core/globalState");
  return {
    ...(await loadChats()),
    ...(await import("./playback")),
    ...(await import("../../session/voiceRefusal")),
    ...(await import("./voiceNote")),
    ...(await import("./noteFiles")),
    ...(await import("@/services/session/signOut")),
    press: (await watchOutputs()).press,
    setConcealing,
    setPinLockShown,
    getChatDraftValue,
    flags: globalState,
  };
}

async function inChat() {
  const server = await openServer();
  const ben = await openMessenger(server, "Ben", { load });
  const ada = await openMessenger(server, "Ada", { load });
  await befriend(ada, ben);
  const chatId = chatOf(ada, ben);
  const chat = await ada.openSession(chatId, ben);
  const { files, acts, answers } = ada.device;
  // Only the latest switch counts, since one phone records several notes in a test; undefined
  // until the first.
  const microphone = () => acts.findLast(([what]) => what === "microphone")?.[1];

  // A stop while the microphone still opens gives no take, so the note is handed out only once the
  // device reports it on.
  async function record(ms: number) {
    answers.recordedMs = ms;
    const note = ada.openVoiceNote(chat, "microphone");
    await eventually(microphone).toBe("on");
    return note;
  }

  // Compares contents, because each file gets a new path. A recording reads "voice", an altered
  // one "Hacker Filter: voice"; sorting makes the order of the listing irrelevant.
  async function sounds(): Promise<string[]> {
    const stored = (await files.list(ada.flags.directoryUrl)).filter(({ name }) =>
      /m4a$/.test(name),
    );
    return (await Promise.all(stored.map(({ path }) => files.readText(path)))).sort();
  }

  const alerts = () => ada.alertRequests.get().map(({ message }) => message);
  const hasDraft = () => ada.getChatDraftValue(chatId) === "voice";
  return { ada, ben, chat, record, microphone, sounds, alerts, hasDraft };
}

test("every way out switches the microphone off, and keeps a whole second as the draft", async () => {
  const { ada, ben, chat, record, microphone, sounds, hasDraft } = await inChat();
  // Replaces the whole record, so a call without numbers unlocks the chat again.
  const lockOut = (...numbers: string[]) => {
    const chatLockedFor = Object.fromEntries(numbers.map((number) => [number, true]));
    chat.set({ chat: { ...chat.get().chat, chatLockedFor } });
  };
  // Milliseconds recorded, the way out, and whether a draft remains. 900 ms floor to 0 seconds,
  // which is no note. 300,000 ms are 300 seconds, the limit of 5 * 60, so that recording stops
  // without any action.
  const endings: [number, (note: Awaited<ReturnType<typeof record>>) => unknown, boolean][] = [
    [900, (note) => note.pauseRecording(), false],
    [3000, (note) => note.discard(), false],
    [3000, (note) => note.saveVoiceDraft(), true],
    [3000, () => ada.device.setAppState("background"), true],
    [3000, () => ada.setPinLockShown(true), true],
    [300_000, () => {}, true],
    [3000, () => lockOut(ada.userNumber), false],
    [3000, () => lockOut(ben.userNumber), false],
  ];
  for (const [ms, end, isKept] of endings) {
    const note = await record(ms);
    await end(note);
    await eventually(microphone).toBe("off");
    await eventually(sounds).toEqual(isKept ? ["voice"] : []);
    expect(hasDraft()).toBe(isKept);
    // Discarding also works on a note whose bar has closed: the draft and its file go either way,
    // so the next ending starts with nothing stored.
    await note.discard();
    expect([await sounds(), hasDraft(), ada.flags.isRecordingVoice]).toEqual([[], false, false]);
    ada.device.setAppState("active");
    ada.setPinLockShown(false);
    lockOut();
  }
});

test("a microphone that opens too late goes off, and one that is refused or missing is said", async () => {
  const { ada, chat, microphone, alerts } = await inChat();
  // Nothing is awaited between opening and leaving, so the stop comes before the microphone can
  // answer. There is no take yet, and the recording that arrives afterwards has to be ended by
  // `startRecording`.
  await ada.openVoiceNote(chat, "microphone").saveVoiceDraft();
  await eventually(microphone).toBe("off");

  for (const [reason, words] of [
    ["refused", /needs the microphone/],
    ["unavailable", /missing/],
  ] as const) {
    ada.device.answers.microphone = reason;
    ada.openVoiceNote(chat, "microphone");
    await eventually(() => alerts().at(-1)).toMatch(words);
    // Needs no wait: on a failure the bar closes, which clears the flag, before the person is
    // told.
    expect(ada.flags.isRecordingVoice).toBe(false);
  }
});

test("the last voice chosen is sent, made from the recording itself, and only once it is stored does the draft go", async () => {
  const { ada, chat, record, sounds, alerts, hasDraft } = await inChat();
  const note = await record(3400);
  await note.pauseRecording();
  await note.setFilter("Speed Filter");
  // Neither choice is awaited here: the second must abort the first while it is still running.
  const choices = [note.setFilter("Whisper Filter"), note.setFilter("Hacker Filter")];
  // The phase is "filtering" at this point, so this send returns without doing anything.
  await note.sendVoiceMessage();
  await Promise.all(choices);
  expect(chat.get().messages).toEqual([]);
  // The name of one filter before "voice" shows that it was applied to the recording and not to
  // the Speed Filter's result. The files of the earlier choices are gone.
  expect(await sounds()).toEqual(["Hacker Filter: voice", "voice"]);

  // A failed filter never reaches `files.keep`, so the note altered by the Hacker Filter stays the
  // draft.
  ada.device.answers.voiceFilterFails = true;
  await note.setFilter("Speed Filter");
  await eventually(alerts).toEqual(["Failed to apply filter."]);
  await note.saveVoiceDraft();

  // This draft is already altered, so it becomes ready without another run of the filter.
  const again = ada.openVoiceNote(chat, "draft");
  await eventually(() => again.get().phase).toBe("ready");
  ada.device.setDiskFull(true);
  await again.sendVoiceMessage();
  ada.device.setDiskFull(false);
  expect([again.get().phase, hasDraft()]).toEqual(["ready", true]);

  // 3400 ms floor to 3 seconds, and with the 30 set here the message is expected to last 33.
  chat.set({ bubbleDuration: 30 });
  // The first call sets the phase to "sending" before it awaits anything, so the second finds the
  // note not ready and only one message results.
  await Promise.all([again.sendVoiceMessage(), again.sendVoiceMessage()]);
  const metaData = { voiceDuration: "0:03", isVoiceAltered: true };
  const sent = { isMediaUploaded: true, duration: 33, metaData };
  await eventually(() => chat.get().messages).toMatchObject([sent]);
  expect([await sounds(), hasDraft()]).toEqual([["Hacker Filter: voice"], false]);
});

test("a note whose app was killed right after its message was stored doesn't come back beside that", async () => {
  const { ada, ben, chat, record } = await inChat();
  const { chatId } = chat.get();
  const note = await record(2000);
  await note.pauseRecording();
  const { dbService } = ada;
  // Taken before the spy is set, since the replacement would otherwise call itself.
  const { inOneCommit } = dbService;
  const rows = () => dbService.getMessagebyChatId(chatId);
  // The real commit runs, but once a message is stored its promise never settles. The sender hangs
  // there, as if the app had died, and doesn't get to removing the draft.
  vi.spyOn(dbService, "inOneCommit").mockImplementation(async (change) => {
    const result = await inOneCommit(change);
    return (await rows()).length > 0 ? new Promise(() => {}) : result;
  });
  // Not awaited, because this promise never ends.
  void note.sendVoiceMessage();
  await eventually(rows).toHaveLength(1);
  await ada.device.settings.flush();

  const restarted = await ada.restart();
  expect(restarted.getChatDraftValue(chatId)).toBe("voice");
  const bar = restarted.openVoiceNote(await restarted.openSession(chatId, ben), "draft");
  // The draft survives the restart; it is opening the bar that finds its message already stored
  // and drops it.
  await eventually(() => restarted.getChatDraftValue(chatId)).toBe("");
  expect(bar.get().note).toBeUndefined();
});

test("a recording that finds no room can be kept once there is some, and no call rings", async () => {
  const { ada, record, sounds, alerts } = await inChat();
  const note = await record(3000);
  ada.device.setDiskFull(true);
  ada.callState.set({ answerdCall: true });
  // Not awaited: it stays pending until the person has answered the alert about the full disk.
  const stopping = note.pauseRecording();
  // That no alert shows during the call can only be checked after leaving it time to appear.
  await delay(100);
  expect(alerts()).toEqual([]);
  ada.callState.set({ answerdCall: false });
  await eventually(alerts).toEqual([expect.stringContaining("room")]);
  ada.device.setDiskFull(false);
  ada.press("Try again");
  await stopping;
  expect([note.get().phase, await sounds()]).toEqual(["ready", ["voice"]]);
});

test("a voice chosen before the first message alters the notes that follow it", async () => {
  const { ada, ben, chat, record } = await inChat();
  expect(chat.get().chat.id).toBe(0);
  const first = await record(2000);
  await first.pauseRecording();
  expect(first.get().note?.isAlteredVoice).toBe(false);
  // The chat still has id 0, so the voice has to be kept without a stored chat.
  await ada.dbService.saveVoiceFilter("Hacker Filter", chatOf(ada, ben));
  await first.discard();

  // The voice must outlast a discarded note as well as a sent one.
  for (const isSent of [false, true]) {
    const note = await record(2000);
    await note.pauseRecording();
    expect(note.get().note?.isAlteredVoice).toBe(true);
    if (isSent) await note.sendVoiceMessage();
    else await note.discard();
  }

  const reopened = await ada.openSession(chatOf(ada, ben), ben);
  expect(reopened.get().chat.id).toBeGreaterThan(0);
  // `record` is bound to the first session, so the reopened one gets its note directly.
  const next = ada.openVoiceNote(reopened, "microphone");
  await eventually(() => next.get().phase).toBe("recording");
  await next.pauseRecording();
  expect(next.get().note?.isAlteredVoice).toBe(true);
  await next.discard();
});

test("a note that nobody stopped has the chat's voice as well, before it can be sent", async () => {
  const { ada, ben, chat, record, sounds } = await inChat();
  await ada.dbService.saveVoiceFilter("Hacker Filter", chatOf(ada, ben));
  const full = await record(300_000);
  await eventually(() => full.get().phase).toBe("ready");
  expect(full.get().note?.isAlteredVoice).toBe(true);
  await full.discard();

  const left = await record(3000);
  // The bar is released before the recording is stored, so `setFilter` does nothing and only the
  // plain sound is kept. Reopening the draft makes up for it.
  await left.saveVoiceDraft();
  expect(await sounds()).toEqual(["voice"]);
  const again = ada.openVoiceNote(chat, "draft");
  await eventually(() => again.get().note?.isAlteredVoice).toBe(true);
  await again.discard();
});

test("a decoy session leaves the real draft alone, and a draft without its file goes", async () => {
  const { ada, chat, record, sounds, hasDraft } = await inChat();
  const real = await record(2000);
  await real.pauseRecording();
  await real.saveVoiceDraft();

  ada.setConcealing(true);
  const decoy = await record(2000);
  await decoy.pauseRecording();
  await decoy.saveVoiceDraft();
  ada.openChats(ada.userNumber, ada.pin);
  // Both recordings read "voice", so a decoy left behind would show as a second entry.
  expect([await sounds(), hasDraft()]).toEqual([["voice"], true]);

  await ada.device.files.remove(real.get().note?.path ?? "");
  ada.openVoiceNote(chat, "draft");
  await eventually(hasDraft).toBe(false);
});

test("a note that the follow-up of a call deletes or sends goes from the open bar, with the voice it was getting", async () => {
  const { ada, chat, sounds, hasDraft } = await inChat();
  // A second writer on the same draft, which the open bar learns of only through the chat's change
  // event.
  const followUp = ada.createNoteFiles(chat.get().chatId, ada.userNumber);
  // First the altered file is finished before the note goes, then the note goes while the filter
  // may still be running.
  for (const isAltered of [true, false]) {
    await followUp.keep(ada.noteOf(ada.newNotePath(), 7), new Blob(["said"]));
    const bar = ada.openVoiceNote(chat, "draft");
    await eventually(() => bar.get().phase).toBe("ready");
    const altering = bar.setFilter("Hacker Filter");
    if (isAltered) await altering;
    await followUp.keep(undefined);
    await altering;
    await eventually(async () => [await sounds(), hasDraft()]).toEqual([[], false]);
  }
});

test("a sign-out that keeps the chats also keeps the note that waits in the open one", async () => {
  // Once with the bar that made the recording, once with a bar reopened from the draft.
  for (const isDraft of [false, true]) {
    const { ada, chat, record, sounds } = await inChat();
    let note = await record(2000);
    await note.pauseRecording();
    if (isDraft) {
      await note.saveVoiceDraft();
      note = ada.openVoiceNote(chat, "draft");
      await eventually(() => note.get().phase).toBe("ready");
    }
    await ada.signoutProcess();
    await note.saveVoiceDraft();
    expect(await sounds()).toEqual(["voice"]);
  }
});

test("a partner's setting refuses a recording, also one that was made before", async () => {
  const { ada, chat, record, alerts, hasDraft } = await inChat();
  const state = chat.get();
  // The setting, whether Ada is Ben's friend, and whether she is refused: friendship doesn't help
  // against DISABLED.
  for (const [allowVoiceNotes, imHisFriend, isRefused] of [
    [ECALLSTATES.DISABLED, true, true],
    [ECALLSTATES.FRIENDS, false, true],
    [ECALLSTATES.FRIENDS, true, false],
    [ECALLSTATES.ALLOW_EVERYONE, false, false],
  ] as const) {
    const person = { ...state.peer.person, allowVoiceNotes, imHisFriend };
    const refusal = ada.refusalToRecord({ ...state, peer: { kind: "person", person } });
    expect(refusal).toBe(isRefused ? "Ben isn’t taking voice notes right now." : undefined);
  }

  const note = await record(2000);
  await note.pauseRecording();
  // The setting changes after the recording, so the refusal comes at sending, and the note stays
  // ready as a draft.
  const person = { ...state.peer.person, allowVoiceNotes: ECALLSTATES.DISABLED };
  chat.set({ peer: { kind: "person", person } });
  await note.sendVoiceMessage();
  await eventually(alerts).toEqual(["Ben isn’t taking voice notes right now."]);
  expect([chat.get().messages, note.get().phase, hasDraft()]).toEqual([[], "ready", true]);
});

test("one note sounds at a time, a lock pauses it, and a waiting recording keeps it silent", async () => {
  const { ada, record } = await inChat();
  const [first, second, third] = [
    ada.createPlayback("a"),
    ada.createPlayback("b"),
    ada.createPlayback("c"),
  ];
  first.seek(2);
  // The second press is turned down, yet the sound goes on.
  expect([first.press(), first.press()]).toEqual([true, false]);
  expect(first.get().isPlaying).toBe(true);

  second.seek(1);
  second.press();
  // Ending a note that isn't playing must not disturb the one that is.
  third.end();
  expect(first.get()).toMatchObject({ isPlaying: false, position: 0 });
  expect(ada.flags.isPlayingVoice).toBe(true);

  ada.setPinLockShown(true);
  // A lock keeps the position, whereas another note's start put the first back to 0.
  expect(second.get()).toMatchObject({ isPlaying: false, position: 1 });
  expect(ada.device.acts.at(-1)).toEqual(["track", "b", "release"]);
  expect(ada.flags.isPlayingVoice).toBe(false);
  ada.setPinLockShown(false);

  const note = await record(2000);
  expect(third.press()).toBe(false);
  await note.discard();
});
