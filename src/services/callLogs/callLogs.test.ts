/*
 * Checks how the calls noted as JSON in the `callLogData` setting become entries in the list of
 * calls, notices in the chat and a count on the badge. Each test writes the setting, runs
 * `processStoredCallLogs` and then compares the database, the store and what is left in the
 * setting. A call that has been dealt with leaves the setting, which is the empty text once
 * nothing remains, so a later run can pick up what an earlier one couldn't finish. The last test
 * adds the server's own list of calls as a second source.
 */
import { chatOf, eventually } from "@testing/phones/chatting";
import { befriend } from "@testing/phones/messenger";
import { adaOnServer, openServices } from "@testing/phones/services";
import { expect, test, vi } from "vitest";
import { ECallType } from "@/wire/enums";

/**
 * Both directions are seen from Ada's phone, whose setting is used. `note` replaces the whole
 * setting and doesn't append, so a test must pass all its calls at once.
 */
async function adaAndBen() {
  const { server, ada } = await adaOnServer();
  const ben = await openServices(server, "Ben");
  await befriend(ada, ben);
  const incoming = { from: ben.userNumber, to: ada.userNumber, isOutgoing: false };
  const outgoing = { from: ada.userNumber, to: ben.userNumber, isOutgoing: true };
  const note = (calls: object[]) =>
    ada.prefService.setSetting("callLogData", JSON.stringify(calls));
  const noted = () => ada.prefService.getSetting("callLogData");
  return { server, ada, ben, incoming, outgoing, note, noted };
}

test("ended calls become logs and notices, and all others stay noted", async () => {
  const { ada, ben, incoming, outgoing, note, noted } = await adaAndBen();
  // Each stays for a reason of its own: 3 hasn't ended, 4 is addressed to a number other than
  // Ada's, and 5 comes from someone other than Ben.
  const waiting = [
    { id: 3, status: "pending", ...incoming },
    { id: 4, status: "missed", ...incoming, to: "111222333" },
    { id: 5, status: "missed", ...incoming, from: "987654321" },
  ];
  note([
    {
      id: 1,
      status: "completed",
      ...outgoing,
      isAudioCall: true,
      startTime: 1000,
      duration: { mins: 2 },
    },
    { id: "2", status: "missed", ...incoming, startTime: 2000 },
    ...waiting,
  ]);
  await ada.commonService.processStoredCallLogs();

  await eventually(() => JSON.parse(noted())).toEqual(waiting);
  // The newest call is first, 2000 before 1000, and the numeric id 1 has become a text like the
  // other.
  expect(await ada.dbService.getAllCallLogs()).toMatchObject([
    { id: "2", caller: ben.userNumber, callerName: "Ben", status: "missed" },
    { id: "1", caller: ada.userNumber, callerName: "Ada", status: "completed" },
  ]);
  const notices = await ada.dbService.getAllCallMessages();
  // Here the call of 1000 is first. Its duration had only `mins: 2` and is filled up with zeros,
  // and the call without `isAudioCall` counts as video.
  expect(notices.map(({ content }) => JSON.parse(content))).toMatchObject([
    { callType: "Audio Call", missed: false, callDuration: { hours: 0, mins: 2, secs: 0 } },
    { callType: "Missed Video Call", missed: true },
  ]);
  // Of the two calls only the missed one is news, so chat and badge both show 1.
  expect(await ada.dbService.getConversationsCountbyId(chatOf(ada, ben))).toBe(1);
  expect(ada.appStore.getState().callLogsCount).toBe(1);
});

test("a call is noted where it began, and what was written meanwhile stays on top", async () => {
  const { ada, ben, incoming, note } = await adaAndBen();
  const chatId = chatOf(ada, ben);
  const created = String(Date.now());
  const message = { conversationId: chatId, created, time: created, type: "text", content: "Hi" };
  await ada.dbService.addMessage({ ...message, user: ben.userNumber });
  // Begun a minute before the text was written, though noted after it. The notice must take its
  // place below, and the chat's last message must remain the text.
  note([{ id: 8, status: "completed", ...incoming, startTime: Number(created) - 60_000 }]);
  await ada.commonService.processStoredCallLogs();

  expect(await ada.dbService.getAllCallMessages()).toHaveLength(1);
  expect(ada.dbService.getLastMessageForChatInPreferences(chatId)?.created).toBe(created);
});

test("a call is noted, though the friend's phone has sent something in the same millisecond", async () => {
  const { ada, ben, incoming, note, noted } = await adaAndBen();
  const sent = { conversationId: chatOf(ada, ben), user: ben.userNumber };
  // Ben's moment 1000 is known without a stored message, while 2000 is taken by a text. The calls
  // start at exactly these two times, so each notice meets one of the cases.
  await ada.dbService.markMessageKnown({ ...sent, created: "1000" }, ada.userNumber);
  const text = { ...sent, created: "2000", time: "2000", type: "text", content: "Hi" };
  await ada.dbService.addMessage(text);
  const calls = [1000, 2000].map((startTime) => ({ id: startTime, startTime }));
  note(calls.map((call) => ({ status: "completed", ...incoming, ...call })));
  await ada.commonService.processStoredCallLogs();

  const { data } = await ada.dbService.getConversationsFirstChunk(sent.conversationId);
  const types = data.map(({ type }) => type).toSorted();
  expect(types).toEqual(["acceptedCall", "acceptedCall", "text"]);
  expect(noted()).toBe("");
});

test("a call that is reported twice gets one notice, and goes with a terminated contact", async () => {
  const { ada, ben, incoming, note, noted } = await adaAndBen();
  const { processStoredCallLogs, deleteCallLogsOnTerminate } = ada.commonService;
  // One id with two start times, handled by two runs at once: neither the differing time nor the
  // overlap may lead to a second notice.
  note([1000, 1500].map((startTime) => ({ id: 7, status: "missed", ...incoming, startTime })));
  await Promise.all([processStoredCallLogs(), processStoredCallLogs()]);
  expect(noted()).toBe("");
  expect(await ada.dbService.getAllCallMessages()).toHaveLength(1);

  await deleteCallLogsOnTerminate(ben.userNumber);
  expect(await ada.dbService.getAllCallLogs()).toEqual([]);
  expect(ada.appStore.getState().callLogsCount).toBe(0);
});

test("a disk that had space for a call's notice alone is given its log by the next run", async () => {
  const { ada, incoming, note, noted } = await adaAndBen();
  const logging = vi.spyOn(ada.dbService, "addCallLog");
  // Fails once and then works as usual. The first run must resolve all the same and keep the call
  // noted, and the second must add the log without repeating the notice.
  logging.mockRejectedValueOnce(new DOMException("Full", "QuotaExceededError"));
  note([{ id: 6, status: "missed", ...incoming, startTime: 1000 }]);
  for (const _run of [1, 2]) await ada.commonService.processStoredCallLogs();
  expect(noted()).toBe("");
  expect(await ada.dbService.getLogCount()).toBe(1);
  expect(await ada.dbService.getAllCallMessages()).toHaveLength(1);
});

test("what the server knows of a missed call hides it from the badge neither before nor after its notice", async () => {
  const { server, ada, ben, incoming, note } = await adaAndBen();
  const { getCallLogsAndStoreToDb, processStoredCallLogs } = ada.commonService;
  const call = { caller: ben.userNumber, receiver: ada.userNumber, status: ECallType.MISSED };
  const names = { callerName: "Ben", receiverName: "Ada", pushId: "push", isAudioCall: true };
  // The id given by the server is used for the noted call below, so both sources speak of the same
  // call.
  const id = server.store.calls.add({ ...call, ...names });
  const unseen = () => ada.dbService.getLogCount();

  await getCallLogsAndStoreToDb();
  // Known from the server alone, the call doesn't count yet; its notice raises the count to 1, and
  // fetching the list again must not lower it.
  expect(await unseen()).toBe(0);
  note([{ id, status: "missed", ...incoming, startTime: 5000 }]);
  await processStoredCallLogs();
  expect(await unseen()).toBe(1);
  await getCallLogsAndStoreToDb();
  expect(await unseen()).toBe(1);
});
