/*
 * Runs whole phones against a server and checks what stays in their databases: when a disappearing
 * message starts its clock, how a start stamped by a slow clock is put right, what a reply may
 * quote and what discarding removes. Each test opens its own phones. What travels between them
 * arrives in its own time, so such results are awaited with `eventually` or read after `caughtUp`.
 */
import {
  caughtUp,
  chatOf,
  eventually,
  load,
  rowWith,
  say,
  textsOf,
} from "@testing/phones/chatting";
import { befriend, openFriends, openMessenger, openServer } from "@testing/phones/messenger";
import { expect, onTestFinished, test, vi } from "vitest";
import { EScoketEvents } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";

const HOUR_MS = 3_600_000;

async function loadBubbles() {
  return {
    ...(await load()),
    ...(await import("./disappearing/clock")),
    ...(await import("./quote/quotedMessages")),
    ...(await import("./resend/failedMessage")),
    ...(await import("@/messaging/control/chats/expiry")),
    ...(await import("@/core/events")),
    ...(await import("@/core/time/serverClock")),
  };
}

async function twoPhones() {
  const server = await openServer();
  const { ada, ben } = await openFriends(server, { load: loadBubbles });
  return { server, ada, ben };
}

test("a clock starts once, undoes nothing that arrived meanwhile, and the sender's follows", async () => {
  const { ada, ben } = await twoPhones();
  await ada.sendText({ to: ben.userNumber, text: "4071", disappearsAfter: 300 });
  await eventually(() => textsOf(ben, ada)).toEqual(["4071"]);
  const shown = await rowWith(ben, ada, "4071");
  if (!shown) throw new Error("The message is missing");
  // `shown` keeps the old words from here on, so starting the clock with it must not put 4071 back
  // over 4072.
  await ben.dbService.updateMessageContentByCreated(shown, "4072");

  await Promise.all([ben.startClock(shown), ben.startClock(shown)]);
  const started = await rowWith(ben, ada, "4072");
  expect(started?.bubbleMessageAddedTime).toMatch(/^\d+$/);
  await eventually(() => rowWith(ada, ben, "4071")).toMatchObject({ isBubbleMsgSeen: true });

  // A later start with the same stale copy must leave the whole row as it was, the stamp included.
  await ben.startClock(shown);
  expect(await rowWith(ben, ada, "4072")).toEqual(started);
});

/** Ben has opened a message of an hour, without a line and by a clock that was nine hours slow. */
async function openedBehindTime() {
  const { server, ada, ben } = await twoPhones();
  await ada.sendText({ to: ben.userNumber, text: "4071", disappearsAfter: 3600 });
  await eventually(() => textsOf(ben, ada)).toEqual(["4071"]);
  await ben.goOffline();
  // The stored offset and the one in memory both go back nine hours. A message of one hour that is
  // stamped so far in the past would count as long over once the right time is known.
  const offset = ben.globalState.timeOffsetInMiliSeconds - 9 * HOUR_MS;
  ben.prefs.timeOffsetInMiliSeconds.set(offset);
  ben.globalState.timeOffsetInMiliSeconds = offset;
  ben.prefs.lastServerTime.set(Date.now() - 5 * HOUR_MS);
  const shown = await rowWith(ben, ada, "4071");
  if (!shown) throw new Error("The message is missing");
  const openedAt = Date.now();
  await ben.startClock(shown);
  return { server, ada, ben, openedAt };
}

test.each([
  ["in this run", ""],
  ["in an earlier one", "before"],
  ["in one that ended as the time was told", "after"],
])(
  "what was opened %s by a clock that ran behind keeps its time on both phones",
  async (_, restarted) => {
    const { server, ada, ben, openedAt } = await openedBehindTime();
    // The right time is set, but the phone restarts before watchExpiry has run, so the mending is
    // left to the next run.
    if (restarted === "after") ben.setClock(openedAt, openedAt);
    const phone = restarted ? await ben.restart() : ben;
    // watchExpiry begins at once, and what it returns is called when the test ends. Both phones
    // watch before this one goes online, so either would have the chance to delete the message too
    // early.
    for (const { watchExpiry } of [ada, phone]) onTestFinished(watchExpiry());
    await phone.goOnline();
    await eventually(() => rowWith(ada, ben, "4071")).toMatchObject({ isBubbleMsgSeen: true });
    await caughtUp(server, phone);
    await caughtUp(server, ada);
    for (const row of [await rowWith(ada, ben, "4071"), await rowWith(phone, ada, "4071")]) {
      // A row that was deleted gives NaN, which isn't less than anything, so this also proves that
      // both are still there.
      expect(Math.abs(Number(row?.bubbleMessageAddedTime) - openedAt)).toBeLessThan(60_000);
    }
  },
);

test("nor does it go early from a phone that has no room to put that right", async () => {
  const { ada, ben, openedAt } = await openedBehindTime();
  ben.setClock(openedAt, openedAt);
  const mending = vi.spyOn(ben.dbService, "mendStampsBehind");
  // Only the first attempt fails; later calls reach the real method.
  mending.mockRejectedValueOnce(new ExpectedError("The disk is full"));
  onTestFinished(ben.watchExpiry());
  // Waits until that first attempt was made, so that the event below has to bring about another.
  await eventually(() => mending.mock.calls).toHaveLength(1);
  // Looks once more, after the first time.
  ben.emitLocalEvent(ben.EListners.bubbleClockStarted);
  await eventually(async () =>
    Number((await rowWith(ben, ada, "4071"))?.bubbleMessageAddedTime),
  ).toBeGreaterThan(openedAt - 60_000);
});

test("a reply can't quote a message of another chat", async () => {
  const { server, ada, ben } = await twoPhones();
  const cleo = await openMessenger(server, "Cleo", { load });
  await befriend(ada, cleo);
  // The reply below points at this message by its `created` alone, which doesn't tell that it
  // belongs to another chat.
  const secret = await say(ada, cleo, "Don't tell Ben");
  await ben.sendText({
    to: ada.userNumber,
    text: "Well?",
    metaData: { replyingTo: secret.created },
  });

  await eventually(() => textsOf(ada, ben)).toEqual(["Well?"]);
  const [reply] = await ada.dbService.getMessagebyChatId(chatOf(ada, ben));
  // A missing reply would give undefined and fail here, so null does stand for a quote that wasn't
  // found.
  expect(reply && (await ada.readQuoted(reply))).toBeNull();
});

test("a discarded message leaves the account's other device too, and the partner hears nothing", async () => {
  const { server, ada, ben } = await twoPhones();
  const tablet = await ada.openSecondDevice();
  const message = await say(ada, ben, "Lost");
  await eventually(() => textsOf(tablet, ben)).toEqual(["Lost"]);
  // Somebody else's message of the same millisecond, as there may be in a group.
  const { conversationId, created, time, type } = message;
  // Same chat and same millisecond: only the author and the words tell the two apart, so deleting
  // by time alone would take both.
  const twin = { conversationId, created, time, type, content: "Found", user: ben.userNumber };
  await ada.dbService.addMessage(twin);

  // This first attempt removes nothing. Only when the message is marked as refused, two steps on,
  // does the second one take it away.
  await ada.discardMessage(message);
  expect(await textsOf(ada, ben)).toEqual(["Lost", "Found"]);
  await ada.dbService.updateMessageRefused(message, ada.userNumber);
  await ada.discardMessage(message);

  expect(await textsOf(ada, ben)).toEqual(["Found"]);
  await eventually(() => textsOf(tablet, ben)).toEqual([]);
  await caughtUp(server, ben);
  // Ben has caught up, so a deletion sent to him would have shown by now.
  expect(await textsOf(ben, ada)).toEqual(["Lost"]);
});

test.each(["late", "lost"])(
  "a message that was just leaving when it was discarded stays with both, its answer %s",
  async (fate) => {
    const { ada, ben } = await twoPhones();
    // Kept before the spy takes its place, or the mock would call itself without end.
    const ask = ada.socketService.askServer;
    let letAnswer = () => {};
    const answered = new Promise<void>((resolve) => {
      letAnswer = resolve;
    });
    vi.spyOn(ada.socketService, "askServer").mockImplementation(async (event, ...rest) => {
      // The real request goes out first, so Ben gets the message while Ada still waits for her
      // answer.
      const answer = await ask(event, ...rest);
      if (event !== EScoketEvents.chatConfig) return answer;
      await answered;
      if (fate === "lost") throw new ExpectedError("The line is gone");
      return answer;
    });
    await ada.sendText({ to: ben.userNumber, text: "Off" });
    await eventually(() => textsOf(ben, ada)).toEqual(["Off"]);
    const message = await rowWith(ada, ben, "Off");
    // Not awaited yet: the answer that it may be waiting for comes only with letAnswer.
    const discarded = message && ada.discardMessage(message);
    // Longer than it takes to discard a message that isn't leaving.
    for (let read = 0; read < 50; read++) await textsOf(ada, ben);
    letAnswer();
    // So its author is asked whether to erase it.
    expect(await discarded).toBe(false);
    expect(await textsOf(ada, ben)).toEqual(["Off"]);
  },
);
