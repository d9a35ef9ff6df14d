/*
 * Checks what callers of the statement runner rely on: call order, commits that hold all or
 * nothing, keys kept out of the SQL, and which writes reach the backup's change journal. The
 * journal tests put a mock in place of `savePendingChange` on the shared backup engine, run
 * writes, then look at the calls it recorded.
 */
import { inspect } from "node:util";
import { ME, storeRow, withFreshDatabase } from "@testing/database";
import { standIn } from "@testing/engines";
import { expectFaults, takeFaults } from "@testing/faults";
import { own, read, store } from "@testing/messages";
import { expect, onTestFinished, test, vi } from "vitest";
import { backupEngine } from "@/core/engines/backup";
import { dbService } from "@/db";
import { closeDB } from "./connection";
import { ExecuteQuery, findRows, readCount, write, writeAll } from "./execute";
import { insertStatement, type Values } from "./statements";

withFreshDatabase();

const named = (settingName: string) => ({ settingName, settingFor: ME });
const storedNames = async () =>
  (await findRows("settings", { settingFor: ME })).map((row) => row.settingName);

test("statements run in call order, also while the file opens and past a failure", async () => {
  // With the connection closed, the calls below are made before the file is open again and queue
  // up on the promise that reopens it.
  await closeDB();
  const outcomes = await Promise.allSettled([
    ...Array.from({ length: 7 }, (_, n) => storeRow("settings", named(`n${n}`))),
    write("DELETE FROM nowhere"),
    readCount("SELECT count(*) FROM settings"),
  ]);
  // Ids 1 to 7 prove the order of the inserts; the count of 7 proves that the read ran after them,
  // despite the failure in between.
  expect(outcomes).toMatchObject([
    ...Array.from({ length: 7 }, (_, n) => ({ value: { insertId: n + 1 } })),
    { reason: { code: 5 } },
    { value: 7 },
  ]);
});

test("a read can't write, and several writes stand or fall together", async () => {
  await storeRow("settings", named("a"));
  await expect(ExecuteQuery("READ", "DELETE FROM settings")).rejects.toThrow();
  // `b` is new but `a` is already stored, so the second insert collides after the first went
  // through, and `b` has to be rolled back.
  const colliding = [named("b"), named("a")].map((values: Values<"settings">) =>
    insertStatement("settings", values),
  );
  await expect(writeAll(colliding)).rejects.toMatchObject({ code: 6 });
  expect(await storedNames()).toEqual(["a"]);
});

test("the keys of a record never become statement text", async () => {
  const hostile = { ...named("a"), "settingValue) VALUES (1); DROP TABLE user; --": 1 };
  await storeRow("settings", hostile);
  expect(await storedNames()).toEqual(["a"]);
  // A lookup rejects the unknown key rather than passing over it, since a condition left out would
  // match more rows.
  await expect(findRows("settings", hostile)).rejects.toThrow("must name columns");
});

test("the change journal hears of successes only, and its failure harms nobody", async () => {
  expectFaults(/Journalling/);
  const savePendingChange = vi.fn().mockRejectedValue(new Error("journal"));
  standIn(backupEngine, { savePendingChange });
  // The engine object outlives this test, so the rejecting mock must not stay for the next ones.
  onTestFinished(() => standIn(backupEngine, { savePendingChange: async () => {} }));
  await write("DELETE FROM messages WHERE isMessageFor = ?", [ME]);
  await write("DELETE FROM reactions WHERE reactionFor = ?", [ME]);
  await expect(write("DELETE FROM nowhere")).rejects.toThrow();
  // The reactions table isn't journalled, and the failed deletion throws before `journal` is
  // reached, so one call of three remains.
  expect(savePendingChange.mock.calls).toEqual([
    ["DELETE FROM messages WHERE isMessageFor = ?", [ME]],
  ]);
});

test("the fault of a change that no restore can repeat tells nothing of its content", async () => {
  // The trailing `--` makes `holdToAccount` refuse the statement, which logs the fault, while the
  // literals put content and account into the SQL itself.
  await write(`UPDATE OR IGNORE messages SET content = 'secret' WHERE isMessageFor = '${ME}' --`);
  // `inspect` also shows stack and properties, where a message check alone would miss a leak.
  const told = takeFaults().map((fault) => inspect(fault));
  expect(told).toEqual([expect.stringContaining("UPDATE messages")]);
  expect(told.join()).not.toMatch(new RegExp(`secret|${ME}`));
});

test("the change journal hears nothing of a message that no backup holds", async () => {
  const savePendingChange = vi.fn().mockResolvedValue(undefined);
  standIn(backupEngine, { savePendingChange });
  onTestFinished(() => standIn(backupEngine, { savePendingChange: async () => {} }));
  const picture = {
    type: "image",
    content: { path: "Yarvo/a.jpg", text: "tpyo" },
    imageMetaData: { replyingTo: "quoted" },
  };
  await store(
    own(1),
    own(2, { messageType: "bubble", duration: 60 }),
    own(3, { ...picture, metaData: { viewOnce: true, replyingTo: "quoted" } }),
  );
  for (const ms of [1, 2, 3]) {
    const row = await read(own(ms));
    await dbService.updateMessagebyId(row);
    await dbService.storeEditedText(row, `edited ${ms}`, ME);
    await dbService.updateMessageReactionsByCreated(row, { like: [`reader ${ms}`] });
    // Proves that the edits and reactions were stored for all three, so silence in the journal
    // can't come from writes that did nothing.
    expect(await read(own(ms))).toMatchObject({
      content: expect.stringContaining(`edited ${ms}`),
      reactions: { like: [`reader ${ms}`] },
    });
  }
  await dbService.updateImageMessageWidthHeightByCreated(own(3), { width: 2, height: 1 });
  const opened = await dbService.updateViewOnceOpened(own(3));
  if (opened) await dbService.emptyViewOnce(opened, ME);
  const told = JSON.stringify(savePendingChange.mock.calls);
  // Message 1 is the control: its changes must be journalled, or the absence checked below would
  // prove nothing.
  for (const kept of ["edited 1", "reader 1"]) expect(told).toContain(kept);
  expect(told).not.toMatch(/(edited|reader) [23]|message 2|tpyo|quoted/);
});
