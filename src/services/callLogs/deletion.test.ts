import { adaAndBen, dial, phaseOf } from "@testing/phones/calls";
import { caughtUp, eventually, waitingOn } from "@testing/phones/chatting";
import { befriend, openServer } from "@testing/phones/messenger";
import { adaOnServer, openServices } from "@testing/phones/services";
import { expect, test, vi } from "vitest";

async function adaWithCalls() {
  const { server, ada } = await adaOnServer();
  const ben = await openServices(server, "Ben");
  await befriend(ada, ben);
  const missed = { status: "missed", from: ben.userNumber, to: ada.userNumber, isOutgoing: false };
  const placed = { ...missed, from: ada.userNumber, to: ben.userNumber, isOutgoing: true };
  const calls = [
    { id: 1, startTime: 1000, ...missed },
    { id: 2, startTime: 2000, ...placed },
    { id: 3, startTime: 3000, ...missed },
  ];
  ada.prefService.setSetting("callLogData", JSON.stringify(calls));
  await ada.commonService.processStoredCallLogs();
  const { deleteCalls, deleteEveryCall } = ada.commonService;
  const left = async () => [
    (await ada.dbService.getAllCallLogs()).map(({ id }) => id),
    (await ada.dbService.getAllCallMessages()).length,
    ada.appStore.getState().callLogsCount,
  ];
  return { ada, left, deleteCalls, deleteEveryCall };
}

test("deleted calls leave the list, their chat and the badge", async () => {
  const { ada, left, deleteCalls, deleteEveryCall } = await adaWithCalls();
  expect(await left()).toEqual([["3", "2", "1"], 3, 2]);
  const logs = await ada.dbService.getAllCallLogs();
  await deleteCalls(logs.filter(({ id }) => id === "3"));
  expect(await left()).toEqual([["2", "1"], 2, 1]);
  await deleteEveryCall({ isMissedOnly: true });
  expect(await left()).toEqual([["2"], 1, 0]);
  await deleteEveryCall({ isMissedOnly: false });
  expect(await left()).toEqual([[], 0, 0]);
});

test("a missed call that is deleted while the other device is away never shows there", async () => {
  const server = await openServer();
  const { ada, ben } = await adaAndBen(server);
  const tablet = await ada.openSecondDevice();
  for (const { device } of [ada, tablet]) {
    await ada.dbService.addOrUpdateUserDevice({ deviceUdid: device.info.uniqueId });
  }
  await tablet.goOffline();
  await dial(ben, ada);
  await phaseOf(ada).toBe("incoming");
  ben.controls.hangUp();
  await eventually(() => ada.dbService.getAllCallMessages()).toHaveLength(1);
  await caughtUp(server, ada);
  await ada.deleteCalls(await ada.dbService.getAllCallLogs());
  await eventually(() => ada.dbService.getPendingSocketEvents(ada.userNumber)).toEqual([]);
  await tablet.goOnline();
  await caughtUp(server, tablet);
  expect(await tablet.dbService.getAllCallMessages()).toEqual([]);
});

test("a call whose deletion a kill cut short goes from the other device too", async () => {
  const server = await openServer();
  const { ada, ben } = await adaAndBen(server);
  const tablet = await ada.openSecondDevice();
  for (const { device } of [ada, tablet]) {
    await ada.dbService.addOrUpdateUserDevice({ deviceUdid: device.info.uniqueId });
  }
  await dial(ben, ada);
  await phaseOf(ada).toBe("incoming");
  ben.controls.hangUp();
  for (const phone of [ada, tablet]) {
    await eventually(() => phone.dbService.getAllCallMessages()).toHaveLength(1);
  }
  await ada.goOffline();
  const logs = await ada.dbService.getAllCallLogs();
  const cutShort = ada.deleteCalls(logs).catch(() => {});
  while ((await ada.dbService.getAllCallMessages()).length > 0);
  const again = await ada.restart();
  await again.goOnline();
  await eventually(() => tablet.dbService.getAllCallMessages()).toEqual([]);
  await cutShort;
});

test("a deleted call stays gone when the server hands over its notice again", async () => {
  const server = await openServer();
  const { ada, ben } = await adaAndBen(server);
  const lost = vi.spyOn(server.store.inbox, "remove").mockReturnValue(undefined);
  await dial(ben, ada);
  await phaseOf(ada).toBe("incoming");
  ben.controls.hangUp();
  await eventually(() => ada.dbService.getAllCallMessages()).toHaveLength(1);
  await eventually(() => waitingOn(server, ada)).not.toEqual([]);
  await ada.deleteCalls(await ada.dbService.getAllCallLogs());
  lost.mockRestore();

  const again = await ada.restart();
  await caughtUp(server, again);
  expect(await again.dbService.getAllCallMessages()).toEqual([]);
});
