/*
 * Follows what waits for a device, as messages, group posts and file claims, while the device is
 * renamed, replaced as primary or emptied. Each test sets roles before it fills anything, since a
 * file claim, for one, is inserted from the device's row. The last test leaves boxes aside and
 * follows the flags for a changed PIN through a new link.
 */
import { newStore } from "@testing/store";
import { expect, test } from "vitest";
import type { DeviceRef } from "./devices";

test("a device that was known by its handle takes along all that waits for it", async () => {
  const { accounts, devices, groups, groupPosts, inbox } = await newStore();
  const [ada, ben] = ["300000001", "300000002"];
  const [handle, laptop] = [
    { account: ada, udid: "handle" },
    { account: ada, udid: "laptop" },
  ];
  for (const number of [ada, ben]) accounts.create(number, "key", {});
  devices.setRole(handle, "linked");
  groups.create({ id: "1", creator: ben, publicKey: "", sealedKey: "" }, { groupName: "All" });
  const post = { groupId: "1", sender: ben, created: "1", type: "text", addedTime: "" };
  const id = groupPosts.put({ ...post, file: null, body: {} });
  groupPosts.address(id, [ada], { account: ben, udid: "" });
  inbox.put(handle, { sender: ben, created: "1", conversationId: "chat", kind: "text", body: {} });

  // Only the `udid` of the row changes. Its `inboxId` stays, and so the laptop, which had no row
  // until now, finds the same box.
  devices.rename(handle, laptop.udid);

  expect(inbox.waitingFor(laptop)).toHaveLength(1);
  expect(groupPosts.placesOf(laptop, 0, groupPosts.lastId())).toHaveLength(1);
});

test("a new phone takes over a full box, and what the next one isn't to have goes little by little", async () => {
  const { accounts, devices, inbox, db } = await newStore();
  const ada = "300000001";
  const [first, second] = ["first", "second"].map((udid) => ({ account: ada, udid }));
  if (!first || !second) throw new Error("Two phones");
  accounts.create(ada, "key", {});
  devices.setRole(first, "primary");
  const put = (device: DeviceRef, created: number) =>
    inbox.put(device, {
      sender: "ben",
      created: `${created}`,
      conversationId: "chat",
      kind: "text",
      body: {},
    });
  db.transaction(() => {
    for (let created = 0; created < 5000; created++) put(first, created);
  });
  devices.makePrimary(second);
  // The two boxes are swapped, not copied: `second` gets the 5000, and `first` is left with the
  // box that had nothing in it.
  expect([inbox.countFor(first), inbox.countFor(second)]).toEqual([0, 5000]);

  devices.emptyBox(second);
  expect(inbox.countFor(second)).toBe(0);
  // `all` leaves out rows whose role is `EMPTIED`, so just the two phones count here.
  expect(devices.all(ada)).toHaveLength(2);
  // Put between the emptying and the clearing rounds, this message shows that they spare what came
  // later.
  put(second, 1);
  for (let round = 0; round < 5; round++) devices.emptyNext();
  // Each body counts as the two bytes of `{}`. Had the 5000 stayed, this would be 10002 and not 2.
  expect(inbox.bytesFrom("ben")).toBe("{}".length);
  expect(inbox.countFor(second)).toBe(1);
  expect(db.has("SELECT 1 FROM devices WHERE role = 'emptied'")).toBe(false);
});

test("what still lies in the box that a laptop has lost waits for nobody, and no file is kept for it", async () => {
  const { accounts, devices, groups, groupPosts, fileClaims, db } = await newStore();
  const [ada, ben] = ["300000001", "300000002"];
  const laptop = { account: ada, udid: "laptop" };
  for (const number of [ada, ben]) accounts.create(number, "key", {});
  devices.setRole(laptop, "linked");
  groups.create({ id: "1", creator: ben, publicKey: "", sealedKey: "" }, { groupName: "All" });
  // `fileClaims.add` inserts nothing unless the kind is `media` and the owner is the message's
  // sender.
  const picture = { id: "picture", owner: ben, kind: "media", contentType: "" };
  db.put("files", { ...picture, createdAt: 0, size: 1 });
  const naming = { conversationId: "chat", sender: ben, created: "1" };
  fileClaims.add(laptop, "picture", naming);
  const post = { groupId: "1", sender: ben, type: "text", addedTime: "", body: {} };
  let last = 0;
  db.transaction(() => {
    for (let created = 0; created < 2500; created++) {
      last = groupPosts.put({ ...post, created: `${created}`, file: "picture" });
      groupPosts.address(last, [ada], { account: ben, udid: "" });
    }
  });
  // Shows that the posts did wait, so that the `false` below comes from `emptyBox`.
  expect(groupPosts.hasWaiting(ada, "1")).toBe(true);

  devices.emptyBox(laptop);
  // As when its author sends it again, having heard no answer.
  groupPosts.claimFile(last);
  expect(groupPosts.hasWaiting(ada, "1")).toBe(false);
  // Without a condition this covers the claim for the chat as well as one that `claimFile` might
  // have made anew.
  expect(db.has("SELECT 1 FROM fileClaims")).toBe(false);
});

test("a laptop that is linked anew goes by what its phone knows of a new PIN", async () => {
  const { accounts, devices } = await newStore();
  const account = "300000001";
  const [phone, laptop] = [
    { account, udid: "phone" },
    { account, udid: "laptop" },
  ];
  accounts.create(account, "key", {});
  devices.setRole(phone, "primary");
  devices.setRole(laptop, "replaced");
  for (const changedOn of [phone, laptop]) {
    // Flags every device of the account but `changedOn`. In the first round the laptop owes the
    // PIN and the phone doesn't, in the second it is the other way round.
    devices.oweNewPin(changedOn);
    devices.setRole(laptop, "replaced");
    // A replaced laptop doesn't count as linked, so the phone's flags overwrite its own: false in
    // the first round, true in the second.
    devices.beginLink(laptop, phone);
    const owes = changedOn === laptop;
    expect(devices.find(laptop)).toMatchObject({ owesNewPin: owes, namesNobody: owes });
  }
});
