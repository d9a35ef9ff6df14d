/*
 * Checks that what one friend writes still ends up right when the space for waiting messages runs
 * out or when changes arrive in the wrong order. The tests run whole phones against a test server,
 * and two of them set a small limit on what may wait from one friend. Sending goes through the
 * app's own calls or, where the order matters, by hand.
 */
import {
  caughtUp,
  envelopeFor,
  rowsOf,
  rowWith,
  say,
  sendByHand,
  textsOf,
  twoFriends,
} from "@testing/phones/chatting";
import { addDevice } from "@testing/raw/rawSocket";
import { expect, test } from "vitest";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";

/** Longer than the pauses after which the app tries again. */
const PATIENTLY = { timeout: 60_000 };

test("an edit and a text that found no space follow by themselves once there is some", async () => {
  const { server, ada, ben } = await twoFriends({ limits: { waitingKbFromFriend: 5 } });
  const { created } = await say(ada, ben, "Monday");
  await caughtUp(server, ben);
  await ben.goOffline();
  // This text uses up the 5 KB that may wait from one friend, so the edit and the short text after
  // it find no room until Ben is back.
  const long = "x".repeat(5000);
  await say(ada, ben, long);

  const sealed = { created, content: "Friday" };
  const edit = await envelopeFor(ada, ben, { type: EMsgTypes.editMessage, sealed });
  ada.socketService.emitSocketEvent(EScoketEvents.chatConfig, edit);
  await ada.sendText({ to: ben.userNumber, text: "see you" });
  // The first emit above doesn't look at the answer. Asking with the same envelope again shows
  // that the server did refuse it.
  const reply = await ada.socketService.askServer(EScoketEvents.chatConfig, edit);
  expect(reply).toMatchObject({ data: { statusCode: "inbox_full" } });
  expect(await rowWith(ada, ben, "see you")).toMatchObject({ isMsgSent: false });

  await ben.goOnline();
  // "Friday" stands first because the edit changes the row of "Monday" instead of adding one.
  await expect.poll(() => textsOf(ben, ada), PATIENTLY).toEqual(["Friday", long, "see you"]);
});

test("a message shows as delivered, though its reader's words fill the author's absent laptop", async () => {
  const { server, ada, ben } = await twoFriends({ limits: { waitingKbFromFriend: 5 } });
  // This device of Ben's doesn't connect, so Ada's long text keeps waiting for it and takes the
  // space that her receipts would need there. Ben's phone must still learn of the delivery.
  addDevice(server.store, ben.userNumber, "linked");
  await say(ada, ben, "x".repeat(5000));
  for (const text of ["Monday", "Friday"]) {
    await say(ben, ada, text);
    await expect
      .poll(() => rowWith(ben, ada, text))
      .toMatchObject({ lastDelivered: expect.any(Number) });
  }
});

test("an edit or reaction that was put off doesn't undo the later one that passed it", async () => {
  const { server, ada, ben } = await twoFriends();
  const { created } = await say(ada, ben, "Monday");
  const written = (content: string, emoji: string) => [
    {
      type: EMsgTypes.editMessage,
      created: ada.getUniqueMessageTime(),
      sealed: { created, content },
    },
    { type: EMsgTypes.reaction, created: ada.getUniqueMessageTime(), content: { created, emoji } },
  ];
  const earlier = written("Tuesday", "like");
  const later = written("Friday", "heart");

  // The later pair goes first. When "Tuesday" and "like" arrive, the row already holds changes
  // with newer times, so they must be dropped.
  for (const amendment of [...later, ...earlier]) await sendByHand(ada, ben, amendment);
  await caughtUp(server, ben);
  const [row] = await rowsOf(ben, ada);
  expect([row?.content, row?.reactions]).toEqual(["Friday", { heart: [ada.userNumber] }]);
});
