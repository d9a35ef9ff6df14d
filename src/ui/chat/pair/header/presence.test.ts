/*
 * Lets one messenger watch another through a test server, while first the watcher's connection and
 * then the watched one's goes down.
 */
import { eventually } from "@testing/phones/chatting";
import { befriend, openMessenger, openServer } from "@testing/phones/messenger";
import { expect, onTestFinished, test } from "vitest";
import type { Presence } from "./presence";

test("a friend shows as online only while this phone would hear that he has gone", async () => {
  const server = await openServer();
  const ada = await openMessenger(server, "Ada", { load: () => import("./presence") });
  const ben = await openMessenger(server, "Ben");
  await befriend(ada, ben);
  let shown: Presence | undefined;
  onTestFinished(
    ada.watchPresence(ben.userNumber, (presence) => {
      shown = presence;
    }),
  );
  await eventually(() => shown).toEqual({ is: "online" });
  // Ben is still online here; what Ada loses is the means to hear that he leaves.
  await ada.goOffline();
  await eventually(() => shown).toEqual({ is: "unknown" });
  // He goes while Ada can't hear it, so she can learn of it only by asking again once she is
  // connected.
  await ben.goOffline();
  await ada.goOnline();
  await eventually(() => shown).toMatchObject({ is: "away" });
  expect(ada.socketState.get()).toBe("connected");
});
