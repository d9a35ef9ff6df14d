import { befriend } from "@testing/phones/messenger";
import { adaOnServer, openServices } from "@testing/phones/services";
import { expect, test } from "vitest";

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
