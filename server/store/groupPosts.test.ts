import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { openStore } from ".";

test("an own post counts with all who are still to get it, and a new member costs one row", async () => {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-posts-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const store = openStore(folder);
  onTestFinished(store.close);
  const { accounts, devices, groups, groupPosts, db } = store;
  const numbers = Array.from({ length: 256 }, (_, index) => String(300_000_000 + index));
  const [author = "", reader = ""] = numbers;
  const phone = { account: author, udid: author };
  const tablet = { account: author, udid: "tablet" };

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
      groupPosts.address(id, numbers, phone);
    }
  });
  expect(reads.mock.calls.filter(([, sql]) => sql.includes("groupMembers"))).toEqual([]);

  const upTo = groupPosts.lastId();
  expect(groupPosts.page({ account: reader, udid: reader }, 0, upTo)).toMatchObject({
    hasMore: false,
  });
  const { posts, hasMore } = groupPosts.page(tablet, 0, upTo);
  expect(hasMore).toBe(true);
  const names = posts.map((post) => groupPosts.awaited(post));
  expect(names[0]).toHaveLength(256);
  expect(JSON.stringify(names).length).toBeLessThan(256 * 1024);
});
