/*
 * Exercises the key-value store's promises about order, failure, erasure and late reading. Some
 * tests pass their own `save` to `createKeyValues` to control when a write ends or fails; others
 * use the memory device, whose `restart` shows what really reached the disk. `flush` is awaited
 * wherever the outcome of a save matters.
 */
import { expect, test, vi } from "vitest";
import { createMemoryDevice } from "../memory";
import { createKeyValues } from "./keyValues";

test("a write made while another is being stored is not reported before it is stored itself", async () => {
  const stored = new Map<string, string | undefined>();
  const gates: (() => void)[] = [];
  const { settings } = createKeyValues(new Map(), async (changes) => {
    // Each save stops here until the test opens its gate, so that a second write can be made in
    // the middle of the first.
    await new Promise<void>((open) => gates.push(open));
    for (const [key, value] of changes) stored.set(key, value);
  });
  settings.setSetting("draft", "old");
  await expect.poll(() => gates).toHaveLength(1);
  // Reads the storage at the moment the promise resolves. Had it joined the save already running,
  // this would be "old".
  const seen = settings.setSettingAsync("draft", "new").then(() => stored.get("setting/draft"));
  gates[0]?.();
  await expect.poll(() => gates).toHaveLength(2);
  gates[1]?.();
  expect(await seen).toBe("new");
});

test("a write that fails is reported each time, and stays readable until the app ends", async () => {
  const phone = createMemoryDevice();
  const failures: string[] = [];
  phone.settings.onWriteFailure((error) => failures.push(error.name));
  phone.setDiskFull(true);
  const write = () => phone.credentials.setInternetCredentialsForServer("token", "t");
  await expect(write()).rejects.toThrow("full");
  // The value is already in memory, so nothing changes, but the failed key is still unsaved and
  // the write is tried again.
  await expect(write()).rejects.toThrow("full");
  expect(failures).toEqual(["QuotaExceededError", "QuotaExceededError"]);
  expect(phone.credentials.getEncryptedTokenSync("token")).toBe("t");
  expect(phone.restart().credentials.getEncryptedTokenSync("token")).toBeUndefined();
});

test("a full disk lets go of what was erased, and keeps what has only moved", async () => {
  const phone = createMemoryDevice();
  for (const key of ["erased", "removed and erased", "moved"]) phone.settings.setSetting(key, key);
  phone.setDiskFull(true);
  // This copy finds no room, so the value under "moved" is the only one on disk.
  phone.settings.setSetting("moved here", "moved");
  for (const key of ["moved", "removed and erased"]) phone.settings.removeSetting(key);
  // "removed and erased" is already gone from memory here; `erase` must mark it all the same, or
  // its old value would stay on the full disk.
  phone.settings.removeSettings(["erased", "removed and erased"]);
  await expect(phone.settings.flush()).rejects.toThrow("full");
  // `removeSetting` doesn't mark a key as erased, so "moved" outlives the failed save. An empty
  // list asks for all settings.
  expect(phone.restart().settings.getMultipleSettings([])).toEqual({ moved: "moved" });
});

test("words that were stored since an erasure outlive a full disk", async () => {
  const disk = new Map<string, string | undefined>();
  const typedMeanwhile = ["words", "more words"];
  const { settings } = createKeyValues(
    new Map([["setting/draft", "old"]]),
    async (changes, gone) => {
      // The first two saves take "words" and "more words" from the list; the third finds it empty
      // and plays the full disk.
      const typed = typedMeanwhile.shift();
      if (!typed) {
        for (const key of gone) disk.delete(key);
        throw new Error("full");
      }
      for (const [key, value] of changes) disk.set(key, value);
      // The save under way has already collected its changes, so this text waits for the next one.
      settings.setSetting("draft", typed);
    },
  );
  settings.removeSettings(["draft"]);
  while (typedMeanwhile.length > 0) await settings.flush();
  await expect(settings.flush()).rejects.toThrow("full");
  // The first save carried out the erasure and the second stored "words". The third fails with
  // "more words", and would delete "words" too if the key still counted as erased.
  expect(disk.get("setting/draft")).toBe("words");
});

test("wiping settings or credentials leaves the other, and the device's id", async () => {
  // The same name is used for a setting and a credential, which only their key prefixes keep
  // apart.
  const phone = createMemoryDevice();
  phone.settings.setSetting("name", "setting");
  await phone.credentials.setInternetCredentialsForServer("name", "secret");
  phone.settings.removeAllSettings();
  expect(phone.settings.getMultipleSettings([])).toEqual({});
  expect(phone.credentials.getMultipleInternetCredentials()).toEqual({ name: "secret" });

  phone.settings.setSetting("name", "setting");
  await phone.credentials.setItemsInSharedKeyChain("name", "shared");
  await phone.credentials.deleteAllInternetCredentials();
  const next = phone.restart();
  expect(next.credentials.getItemsInSharedKeyChain("name")).toBeUndefined();
  // A setting that was never written reads as an empty string, not as undefined.
  expect(next.settings.getMultipleSettings(["name", "none"])).toEqual({
    name: "setting",
    none: "",
  });
  expect(next.info.uniqueId).toBe(phone.info.uniqueId);
});

test("a setting that is read late can't be missed or lost: whoever is too early is refused", async () => {
  const onDisk = new Map([["setting/draft", "half a sentence"]]);
  const { settings } = createKeyValues(new Map([["setting/theme", "dark"]]), async () => {}, {
    includes: (key) => key === "setting/draft",
    read: async () => onDisk,
  });
  // Only "draft" is read late, so other settings can be written at once, and the late read leaves
  // them as they are.
  settings.setSetting("theme", "light");
  // The last two calls concern all settings, so they are refused although "theme" is there.
  for (const tooEarly of [
    () => settings.getSetting("draft"),
    () => settings.setSetting("draft", ""),
    () => settings.removeSettings(["draft"]),
    () => settings.getSettingKeys(),
    () => settings.removeAllSettings(),
  ]) {
    expect(tooEarly).toThrow("before it was read");
  }
  await settings.whenComplete();
  expect(settings.getMultipleSettings([])).toEqual({ theme: "light", draft: "half a sentence" });
});

test("settings that couldn't be read are read when they are next waited for", async () => {
  const read = vi.fn(async () => new Map([["setting/draft", "half a sentence"]]));
  read.mockRejectedValueOnce(new Error("The connection was lost"));
  const includes = (key: string) => key === "setting/draft";
  const { settings } = createKeyValues(new Map(), async () => {}, { includes, read });
  await expect(settings.whenComplete()).rejects.toThrow("lost");
  // Both calls share one attempt, which makes two reads in all with the failed one, not three.
  await Promise.all([settings.whenComplete(), settings.whenComplete()]);
  expect(settings.getSetting("draft")).toBe("half a sentence");
  expect(read).toHaveBeenCalledTimes(2);
});
