/*
 * Checks how group posts wait for devices and are taken back, on a store that is filled directly.
 * The first test weighs the same hundred posts for a reader and for the author's second device,
 * for which the list of awaited accounts counts as well. The second removes posts through
 * generators, which delete only while they are iterated, so its empty loops do the work and each
 * count builds on what the step before left.
 */
import { newStore } from "@testing/store";
import { expect, test, vi } from "vitest";
import { z } from "zod";
import type { DeviceRef } from "./devices";
import { fittingOnPage } from "./page";

test("an own post counts with all who are still to get it, and a new member costs one row", async () => {
  const store = await newStore();
  const { accounts, devices, groups, groupPosts, db } = store;
  const numbers = Array.from({ length: 256 }, (_, index) => String(300_000_000 + index));
  const [author = "", reader = ""] = numbers;
  const phone = { account: author, udid: author };
  const tablet = { account: author, udid: "tablet" };

  // The spy still calls through, so the setup runs for real while the SQL given to db.all is
  // recorded. Reads by other methods of db would not be noticed here.
  const reads = vi.spyOn(db, "all");
  store.transaction(() => {
    for (const number of numbers) {
      accounts.create(number, "key", {});
      devices.setRole({ account: number, udid: number }, "primary");
    }
    devices.setRole(tablet, "linked");
    groups.create({ id: "1", creator: author, publicKey: "", sealedKey: "" }, { groupName: "All" });
    for (const number of numbers) groups.setMember("1", number, { standing: "joined" });
    for (let created = 0; created < 100; created++) {
      const post = { groupId: "1", sender: author, type: "text", addedTime: "", file: null };
      const id = groupPosts.put({ ...post, created: String(created), body: {} });
      // Only the phone is left out as the origin. The author's tablet gets a copy too, which is
      // why the author is among the 256 awaited accounts.
      groupPosts.address(id, numbers, phone);
    }
  });
  expect(reads.mock.calls.filter(([, sql]) => sql.includes("groupMembers"))).toEqual([]);

  const upTo = groupPosts.lastId();
  const waitingFor = (device: DeviceRef) => groupPosts.placesOf(device, 0, upTo);
  expect(fittingOnPage(waitingFor({ account: reader, udid: reader }))).toHaveLength(100);
  const fitting = fittingOnPage(waitingFor(tablet)).map(({ position }) => position);
  // For the tablet a post takes 2 bytes of body and 12 for each of 256 accounts, 3074 together. A
  // hundred would be 307,400, beyond the 262,144 checked below, while the reader's hundred are 200
  // bytes.
  expect(fitting.length).toBeLessThan(100);
  const names = groupPosts.waitingAmong(tablet, fitting).map((post) => groupPosts.awaited(post));
  expect(names[0]).toHaveLength(256);
  expect(JSON.stringify(names).length).toBeLessThan(256 * 1024);
});

test("however much waits, all that is meant is taken back, and nothing that comes meanwhile", async () => {
  const store = await newStore();
  const { accounts, devices, groups, groupPosts, inbox } = store;
  const [ada, ben, reader] = ["300000001", "300000002", "300000003"];
  const phone = { account: reader, udid: reader };
  const write = (sender: string, created: number) => {
    const [type, body, conversationId] = ["text", {}, "chat"];
    const post = { groupId: "1", sender, type, addedTime: "", file: null, body };
    const id = groupPosts.put({ ...post, created: String(created) });
    groupPosts.address(id, [reader], { account: sender, udid: "" });
    inbox.put(phone, { sender, created: String(created), conversationId, kind: type, body });
  };
  const waiting = () => {
    const authors = store.db.all(
      z.object({ sender: z.string() }),
      "SELECT sender FROM groupCopies JOIN groupPosts ON id = post",
    );
    return [ada, ben].map((author) => authors.filter(({ sender }) => sender === author).length);
  };

  store.transaction(() => {
    for (const number of [ada, ben, reader]) accounts.create(number, "key", {});
    devices.setRole(phone, "primary");
    groups.create({ id: "1", creator: ada, publicKey: "", sealedKey: "" }, { groupName: "All" });
    for (let created = 1; created <= 1200; created++) {
      write(ada, created);
      write(ben, created);
    }
  });
  const steps = groupPosts.withdraw("1", { types: ["text"], sender: ada });
  // The generator fixes the highest id it will touch at this first step, so the post written next
  // lies beyond it. Without that bound it would be taken back as well, since "5000" sorts as text
  // into a part that is read later.
  steps.next();
  write(ada, 5000);
  for (const file of steps) expect(file).toBeNull();
  expect(waiting()).toEqual([1, 1200]);
  for (const _ of groupPosts.dropAllFor([reader], "1"));
  expect(waiting()).toEqual([0, 0]);
  expect([ada, ben].map(groupPosts.bytesFrom)).toEqual([0, 0]);

  const written = { chatIds: ["chat"], kinds: ["text"], upTo: 1100, end: inbox.lastPosition() };
  for (const _ of inbox.withdraw(phone, written));
  // Left are 1101 to 1200 of both authors, 200 messages, and the one at 5000. The times must be
  // compared as numbers: as text, "999" would lie after "1100" and stay.
  expect(inbox.countFor(phone)).toBe(201);
});
