/*
 * Plays two friends' phones against a test server, to check that bad input from one neither stalls
 * nor disorders the other's chat. Hand-made messages reach Ben in two ways: put straight into his
 * receiver, or sent through the server. The first test brackets them with ordinary texts, the
 * second gives them false times, and both judge by what Ben's chat then holds.
 */
import {
  caughtUp,
  envelopeFor,
  eventually,
  type HandMade,
  rowsOf,
  say,
  sendByHand,
  textsOf,
  twoFriends,
} from "@testing/phones/chatting";
import { expect, test } from "vitest";
import { EScoketEvents, EUPDATEUSERINFO, EMsgTypes as Type } from "@/wire/enums";

/**
 * Survives JSON, but String(TRAP) or Number(TRAP) throws a TypeError, since neither member can be
 * called.
 */
const TRAP = { toString: 1, valueOf: 1 };
const DEEP = `{"a":${"[".repeat(10_000)}${"]".repeat(10_000)}}`;

const MALFORMED: HandMade[] = [
  { type: Type.missedCall, sealed: { id: "trap", dateAdded: TRAP } },
  { type: Type.missedCall, sealed: { id: "never", dateAdded: 9e15 } },
  { type: Type.acceptedCall, sealed: { callDuration: TRAP, logData: { dateAdded: TRAP } } },
  { type: Type.bubbleMessageSetting, metaData: JSON.stringify({ bubbleDuration: TRAP }) },
  { type: Type.screenShot, created: "1.5" },
  { type: Type.screenShot, created: "9".repeat(20) },
];

/** Our own server lets nothing of this size through. */
const TOO_DEEP: HandMade[] = [
  { type: Type.missedCall, sealed: `{"callerName":${DEEP}}` },
  { type: Type.screenShot, metaData: DEEP, imageMetaData: DEEP },
];

test.each(["live", "in a batch"])(
  "what is malformed and comes %s jams nothing, and leaves the server",
  async (way) => {
    const { server, ada, ben } = await twoFriends();
    await say(ada, ben, "before");
    await caughtUp(server, ben);
    if (way !== "live") await ben.goOffline();

    // These skip the server, so even in the batch run they don't wait for Ben to reconnect.
    for (const message of TOO_DEEP) {
      await ben.messagesService.chatConfigEventReceived(await envelopeFor(ada, ben, message));
    }
    for (const message of MALFORMED) {
      expect(await sendByHand(ada, ben, message)).toMatchObject({ status: "ok" });
    }
    await ada.socketService.askServer(EScoketEvents.UPDATE_USER_REAL_TIMEINFO, {
      type: EUPDATEUSERINFO.changeBlockStatus,
      to: ben.userNumber,
      data: { blocked: "perhaps" },
    });
    await say(ada, ben, "after");
    if (way !== "live") await ben.goOnline();

    await caughtUp(server, ben);
    // Later messages wait behind content that can't be stored, so a jam would leave "after" out.
    expect(await textsOf(ben, ada)).toEqual(["before", "after"]);
  },
);

test("no message is dated beyond its arrival, whether or not the server saw to it", async () => {
  const { ada, ben } = await twoFriends();
  const future = (years: number) => String(Date.now() + years * 31_536_000_000);
  // As text, "9" sorts behind a present time, which starts with 1, though as a number it lies at
  // the start of 1970.
  const messages: HandMade[] = [
    { type: Type.text, sealed: "never", time: "9".repeat(16) },
    { type: Type.text, sealed: "next year", time: future(1) },
    { type: Type.text, sealed: "last by its first digit", time: "9" },
    { type: Type.text, sealed: "by its id", created: future(2) },
    { type: Type.screenShot, created: future(3) },
  ];
  for (const message of messages) {
    await ben.messagesService.chatConfigEventReceived(await envelopeFor(ada, ben, message));
  }
  for (const message of messages) await sendByHand(ada, ben, message);

  // Four texts going both ways would make eight, but "by its id" bears the same `created` twice
  // and counts once.
  await eventually(() => textsOf(ben, ada)).toHaveLength(7);
  // The list orders times as text.
  const soon = String(Date.now() + 1000);
  expect((await rowsOf(ben, ada)).filter(({ time }) => time > soon)).toEqual([]);
});
