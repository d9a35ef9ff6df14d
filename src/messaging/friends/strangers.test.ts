/*
 * Checks how often, and in what order, the server is asked about people. The tests count calls of
 * getUserReferral or hold requests back, and so show that repeated wishes share one question and
 * that background look-ups don't delay one that somebody waits for.
 */
import { eventually, load } from "@testing/phones/chatting";
import { openMessenger, openServer, storeFriend } from "@testing/phones/messenger";
import { expect, onTestFinished, test, vi } from "vitest";

test("somebody who shares only a group is shown by his new name, for which the server is asked once an hour", async () => {
  const server = await openServer();
  const ada = await openMessenger(server, "Ada", {
    load: async () => ({ ...(await load()), ...(await import("./strangers")) }),
  });
  const ben = await openMessenger(server, "Ben");
  await storeFriend(ada, ben);
  await ben.apiService.updateUser({ userName: "Benjamin" });

  const lookUp = vi.spyOn(ada.apiService, "getUserReferral");
  // Three calls in a row, and a fourth once the new name is stored, must together make a single
  // request.
  for (let shown = 0; shown < 3; shown++) ada.refreshStranger(ben.userNumber);
  const nameOnAdas = () => ada.dbService.getFriendInPreferences(ben.userNumber)?.userAlias;
  await eventually(nameOnAdas).toBe("Benjamin");
  ada.refreshStranger(ben.userNumber);
  expect(lookUp).toHaveBeenCalledTimes(1);

  await ben.apiService.updateUser({ userName: "Benedict" });
  const inAnHour = performance.now() + 3_600_000;
  // Only the next reading of the clock is an hour ahead (3,600,000 ms), so it has to be the one
  // that refreshStranger takes.
  vi.spyOn(performance, "now").mockReturnValueOnce(inAnHour);
  ada.refreshStranger(ben.userNumber);
  await eventually(nameOnAdas).toBe("Benedict");
});

test("who is waited for passes all who aren't, though the server is silent about them", async () => {
  const server = await openServer();
  const ada = await openMessenger(server, "Ada", {
    load: async () => ({ ...(await load()), ...(await import("./news")) }),
  });
  const ben = await openMessenger(server, "Ben");
  const { fetch } = globalThis;
  const silent: string[] = [];
  // Requests about anybody but Ben never get an answer; those that name no friend pass through as
  // usual.
  globalThis.fetch = (url, init) => {
    const number = new URL(String(url)).searchParams.get("friendNumber");
    if (!number || number === ben.userNumber) return fetch(url, init);
    silent.push(number);
    return new Promise(() => {});
  };
  onTestFinished(() => {
    globalThis.fetch = fetch;
  });

  const numbers = Array.from({ length: 20 }, (_, index) => String(300_000_001 + index));
  // These fill the lanes for unhurried look-ups and never leave them, so the rest of the twenty
  // stay queued. Ben's look-up doesn't go through those lanes and is answered.
  for (const number of numbers) void ada.followFriend(number, ada.userNumber);
  await eventually(() => silent.length).toBeGreaterThan(0);
  const { user } = await ada.messagesService.checkIfFriends(ben.userNumber);
  expect(user.userAlias).toBe("Ben");
  expect(silent.length).toBeLessThan(numbers.length);
});

test("a stranger is asked for once, though the database says late to somebody else that it lacks him", async () => {
  const server = await openServer();
  const ada = await openMessenger(server, "Ada", { load: () => import("./lookup") });
  const { userNumber } = await openMessenger(server, "Ben");
  const { getFriendByNumber: read } = ada.dbService;
  let isLate = false;
  vi.spyOn(ada.dbService, "getFriendByNumber").mockImplementation(async (...person) => {
    // Noted at the moment of the call, because the flag is already down again when the read is
    // finished.
    const isToWait = isLate;
    const friend = await read(...person);
    // The database is read before this wait. A second search would thus report him missing after
    // the first had stored him, and would ask the server again; sharing the first search avoids
    // that.
    if (isToWait) await first;
    return friend;
  });
  const lookUp = vi.spyOn(ada.apiService, "getUserReferral");
  const first = ada.checkFriendAndSave(userNumber);
  isLate = true;
  const second = ada.checkFriendAndSave(userNumber);
  isLate = false;
  await Promise.all([first, second]);
  expect(lookUp).toHaveBeenCalledOnce();
});
