import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { openStore } from ".";

async function openEmpty() {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-devices-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const store = openStore(folder);
  onTestFinished(store.close);
  return store;
}

test("a device that was known by its handle takes along all that waits for it", async () => {
  const { accounts, devices, groups, groupPosts, inbox } = await openEmpty();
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

  devices.rename(handle, laptop.udid);

  expect(inbox.waitingFor(laptop)).toHaveLength(1);
  expect(groupPosts.page(laptop, 0, groupPosts.lastId()).posts).toHaveLength(1);
});
