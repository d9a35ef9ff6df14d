import {
  ada,
  befriend,
  bob,
  chatId,
  connect,
  deletion,
  eventsOf,
  eventually,
  heardBy,
  open,
  toBob,
  waitingFor,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import type { RawSocket } from "@testing/raw/rawSocket";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { listFrom, recordFrom } from "@/wire/json";

withAdaAndBob();
beforeEach(befriend);

const CREATEDS = Array.from({ length: 30 }, (_, index) => String(index + 1));
const pagesOf = (socket: RawSocket) => socket.payloadsOf("GET_USER_ALL_MESSAGES").map(listFrom);
const createdsIn = (socket: RawSocket) =>
  pagesOf(socket)
    .flat()
    .map((it) => recordFrom(it).created);

async function writeAMegabyte(sender: RawSocket): Promise<void> {
  const content = "x".repeat(35_000);
  for (const created of CREATEDS) await sender.ask("chatConfig", toBob(created, { content }));
}

test("a backlog leaves page by page as the phone takes it, and nothing new overtakes it", async () => {
  const sender = await connect(ada);
  await sender.ask("convoConfig", { type: "DELETEFOREVEYONE", conversation: { chatId } });
  await writeAMegabyte(sender);
  await sender.ask("UPDATE_USER_REAL_TIMEINFO", { type: "FRIEND_UPDATED", to: bob.number });

  const receiver = await open(bob);
  const readOn = receiver.lag();
  await receiver.settle();
  await sender.ask("chatConfig", toBob("31"));
  await sender.ask("typing", { to: bob.number });
  await receiver.settle();
  expect(createdsIn(receiver).length).toBeLessThan(CREATEDS.length / 2);

  readOn();
  await eventually(() => eventsOf(receiver).at(-1)).toBe("typing");
  expect(createdsIn(receiver)).toEqual(CREATEDS);
  expect(Math.max(...pagesOf(receiver).map((page) => JSON.stringify(page).length))).toBeLessThan(
    300_000,
  );
  const order = eventsOf(receiver).filter((it) => /Config|INIT|USER_(ALL|REAL)/.test(it));
  expect(order.filter((it, at) => it !== order[at - 1])).toEqual([
    "convoConfig",
    "INIT",
    "GET_USER_ALL_MESSAGES",
    "UPDATE_USER_REAL_TIMEINFO",
    "chatConfig",
  ]);

  for (const id of [...CREATEDS, "31"])
    await receiver.ask("DELETE_MULTIPLE_MESSAGES", deletion(id));
  expect(await waitingFor(bob)).toEqual([]);
});

test("a page that takes long to arrive is followed by none before the phone says that it has it", async () => {
  await writeAMegabyte(await connect(ada));
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const receiver = await open(bob);
  const readOn = receiver.lag();
  await receiver.settle();
  const { length } = createdsIn(receiver);
  vi.advanceTimersByTime(6000);
  await receiver.settle();
  expect(createdsIn(receiver)).toHaveLength(length);
  // Earlier releases never say so.
  vi.advanceTimersByTime(6000);
  await eventually(() => createdsIn(receiver).length).toBeGreaterThan(length);
  readOn();
  await eventually(() => createdsIn(receiver)).toEqual(CREATEDS);
});

test("what hasn't left yet can't be deleted, and waits for the next connection", async () => {
  const sender = await connect(ada);
  await writeAMegabyte(sender);
  const first = await open(bob);
  first.lag();
  await first.settle();
  await sender.ask("chatConfig", toBob("31"));
  for (const id of [...CREATEDS, "31"]) await first.ask("DELETE_MULTIPLE_MESSAGES", deletion(id));
  expect(await heardBy(first, "chatConfig")).toEqual([]);
  first.close();

  const second = await open(bob);
  await eventually(() => [...createdsIn(first), ...createdsIn(second)]).toEqual([
    ...CREATEDS,
    "31",
  ]);
});

test("whoever falls behind as he is greeted is spared what comes meanwhile, and greeted once more", async () => {
  const sender = await connect(ada);
  await writeAMegabyte(sender);
  const receiver = await open(bob);
  const readOn = receiver.lag();
  const album = { type: "multiImages", content: "x".repeat(90_000) };
  const albums = Array.from({ length: 50 }, (_, index) => String(101 + index));
  for (const created of albums) await sender.ask("chatConfig", toBob(created, album));
  readOn();
  await eventually(() => createdsIn(receiver).at(-1)).toBe(albums.at(-1));
  await sender.ask("chatConfig", toBob("201"));
  expect(await heardBy(receiver, "chatConfig")).toMatchObject([{ message: { created: "201" } }]);
  expect(new Set(createdsIn(receiver))).toEqual(new Set([...CREATEDS, ...albums]));
});
