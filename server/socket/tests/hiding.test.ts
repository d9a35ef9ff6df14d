/** What somebody hides stays on the server, whatever the other one's app would do with it. */
import { DAY, HOUR } from "@server/time";
import {
  ada,
  befriend,
  bob,
  connect,
  deletion,
  heardBy,
  link,
  SAVED,
  server,
  toAda,
  toBob,
  waitingFor,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { formWith } from "@testing/raw/rawApi";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { recordFrom } from "@/wire/json";

withAdaAndBob();
beforeEach(() => befriend());
afterEach(() => void vi.useRealTimers());

/**
 * Each row pairs a title phrase with a step run in the middle of a test, so the same report can be
 * compared before and after. For hideDS, false is the value that hides.
 */
const HIDING: [string, () => void][] = [
  ["hides that", () => server.store.accounts.update(bob.number, { hideDS: false })],
  ["has blocked her since", () => server.store.contacts.block(bob.number, ada.number)],
];

/**
 * Opens a new connection for Bob on each call and reports message "1" as delivered. The created
 * passed in numbers the report itself, so each call sends a distinct one.
 */
const report = async (created: string) =>
  (await connect(bob)).ask("chatConfig", toAda(created, { type: "delivery", content: "1" }));

test.each(HIDING)("nobody hears that her words have reached whoever %s", async (_, hide) => {
  const phone = await connect(ada);
  await phone.ask("chatConfig", toBob("1"));
  const reports = async () =>
    (await heardBy(phone, "chatConfig")).filter(
      (event) => recordFrom(recordFrom(event).message).type === "delivery",
    );
  await report("2");
  expect(await reports()).toHaveLength(1);
  hide();
  await report("3");
  // heardBy gives back all that the phone has heard so far, so a count still at 1 means the second
  // report never came.
  expect(await reports()).toHaveLength(1);
});

test("who blocks somebody still hears that what she wrote before has reached him, and he nothing of her", async () => {
  const phone = await connect(ada);
  await phone.ask("chatConfig", toBob("1"));
  server.store.contacts.block(ada.number, bob.number);
  // Her phone is connected, yet he gets SAVED, the answer for somebody who is away, so the reply
  // doesn't give her presence away.
  expect(await report("2")).toEqual(SAVED);
  const [event] = await heardBy(phone, "chatConfig");
  expect(event).toMatchObject({ message: { type: "delivery", content: "1" } });
});

test("nobody hears when his words are read by whoever has blocked him, though her other devices do", async () => {
  const tablet = link(bob);
  const phone = await connect(ada);
  await phone.ask("chatConfig", toBob("1"));
  // With the message gone from the tablet's inbox, what waits there at the end is the reports
  // alone.
  await (await connect(tablet)).ask("DELETE_MULTIPLE_MESSAGES", JSON.parse(deletion("1")));
  const reader = await connect(bob);
  const reports = ["bubbleMessageSeen", "viewOnceOpened", "deleteMessageForMe"];
  const read = async (first: number) => {
    for (const [at, type] of [...reports, "messageNotDelivered"].entries()) {
      const content = type === "deleteMessageForMe" ? '["1"]' : "1";
      await reader.ask("chatConfig", toAda(String(first + at), { type, content }));
    }
    return (await heardBy(phone, "chatConfig")).length;
  };
  expect(await read(2)).toBe(4);
  server.store.contacts.block(bob.number, ada.number);
  expect(await read(12)).toBe(4);
  // Nothing is stored for Ada after the block either: four reports wait, as many as she heard
  // before it, and none of 12 to 15 was added.
  expect(await waitingFor(ada)).toHaveLength(4);
  expect(await waitingFor(tablet)).toMatchObject(
    [...reports, ...reports].map((type) => ({ type })),
  );
});

test.each(HIDING)(
  "a file's address tells to a day when it was fetched by whoever %s",
  async (_, hide) => {
    const address = await ada.read("POST aws/uploadfilesv2", formWith("sealed"));
    const fileUrl = address.split("/").at(-1);
    await (await connect(ada)).ask("chatConfig", toBob("1", { type: "image", fileUrl }));
    hide();
    const isThere = async () => (await fetch(address)).status === 200;
    const sweep = () => server.store.files.removeUnclaimed(server.store.fileClaims.releaseHeld());

    const start = Date.now();
    // Only Date is faked, so sockets and fetch keep their real timers. Bob lets go 25 hours after
    // the start, and the file must survive the sweep at 47 hours and be gone after the one at 49.
    vi.useFakeTimers({ toFake: ["Date"], now: start + DAY + HOUR });
    await (await connect(bob)).ask("removeFileReference", { messageId: "1" });
    await bob.ask("POST aws/delete", { files: [address] });
    await ada.ask("POST aws/delete", { files: [address] });
    vi.setSystemTime(start + 2 * DAY - HOUR);
    await sweep();
    expect(await isThere()).toBe(true);
    vi.setSystemTime(start + 2 * DAY + HOUR);
    await sweep();
    expect(await isThere()).toBe(false);
  },
);
