/*
 * Checks the account record held in memory against what the database, the preferences and the
 * shared keychain hold after saves, loads, sign-outs and restarts. A merge shows at once while its
 * save finishes later, so some tests keep the promise of `set` and look at the record before
 * awaiting it. The remaining tests cover chat deletion, a full wipe and the backup fields.
 */
import { FRIEND, ME, restartDatabase, signInAs, withFreshDatabase } from "@testing/database";
import { expectFaults } from "@testing/faults";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { device, installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { createChatID } from "@/wire/chatId";
import { getChatDraftValue } from "../chats/drafts";
import { prefService } from "../prefs";
import { corvelService, normaliseYarvoBackupFields, ownRecord, stripYarvoBackupFields } from ".";

withFreshDatabase();
// The record lives in a module variable, so without this the fields of one test would merge into
// the record of the next.
beforeEach(() => corvelService.clear());

const sharedToken = () => device.credentials.getItemsInSharedKeyChain("x_access_token");

test("a merge is seen at once by whoever holds the record, and survives a restart", async () => {
  const held = corvelService.get();
  const saved = corvelService.set({ userNumber: ME, userName: "Ada", x_access_token: "t1" });
  // `merge` writes into the very object that `get` handed out, so the name is there before the
  // save has finished.
  expect(held.userName).toBe("Ada");
  await saved;
  expect(sharedToken()).toBe("t1");

  corvelService.clear();
  await restartDatabase();
  signInAs(null);
  // `init` falls back on this preference when `globalState` names nobody, as at a cold start.
  prefService.setSetting("currentUser", ME);
  expect(await corvelService.init()).toMatchObject({ userName: "Ada", x_access_token: "t1" });
});

test("readers are told of a change before it is saved, of a load and of a sign-out", async () => {
  const names: unknown[] = [];
  onTestFinished(ownRecord.subscribe(() => names.push(ownRecord.get().userName)));

  const saved = corvelService.set({ userNumber: ME, userName: "Ada" });
  expect(names).toEqual(["Ada"]);
  await saved;
  corvelService.clear();
  await corvelService.init();
  // `clear` publishes an empty record, hence the undefined; the load then publishes the stored
  // row.
  expect(names).toEqual(["Ada", undefined, "Ada"]);
});

test("loading loses no merge that was made just before or during it", async () => {
  await corvelService.set({ userNumber: ME, userName: "Ada", country: "UK" });
  // `init` waits for the first save before it reads the row. The last merge comes while it waits,
  // so it is collected in `loads` and laid over whatever row is read: "IE" wins over "UK".
  const work = [
    corvelService.set({ userName: "Ada L." }),
    corvelService.init(),
    corvelService.set({ country: "IE" }),
  ];
  await Promise.all(work);
  expect(corvelService.get()).toMatchObject({ userName: "Ada L.", country: "IE" });
});

test("a sign-out while the record loads doesn't bring it back", async () => {
  await corvelService.set({ userNumber: ME, userName: "Ada" });
  const loading = corvelService.init();
  // This empties `loads`. After its read `init` finds its own entry gone and returns the empty
  // record instead of publishing the row.
  corvelService.clear();
  await loading;
  expect(corvelService.get()).toEqual({});
});

test("loading puts the account's token in place of another account's in the mirrors", async () => {
  await corvelService.set({ userNumber: ME, x_access_token: "mine" });
  corvelService.clear();
  await corvelService.set({ userNumber: FRIEND, x_access_token: "theirs" });
  await corvelService.init();
  // The mirrors are repaired in the background, so `init` can resolve before the keychain has the
  // token.
  await expect.poll(sharedToken).toBe("mine");
  expect(prefService.getEncryptedTokenSync("x_access_token")).toBe("mine");
});

test("a save that fails is reported, and its token isn't shared", async () => {
  const phone = createMemoryDevice();
  installDevice(phone);
  await restartDatabase();
  // The disk fills up only after the database has restarted, so it is the save that fails.
  phone.setDiskFull(true);
  await expect(corvelService.set({ userNumber: ME, x_access_token: "t1" })).rejects.toThrow();
  expect(sharedToken()).toBeFalsy();
  phone.setDiskFull(false);
});

test("deleting a chat takes its drafts and their recordings along", async () => {
  expectFaults(/outside the app's folders/);
  const chatId = createChatID(ME, FRIEND);
  const recording = `${device.files.folders.cache}/note.mp3`;
  await device.files.write(recording, "sound");
  const voiceDraft = { path: `file://${recording}`, originalPath: "/gone.mp3" };
  prefService.setSetting(`voiceDraft_${chatId}_${ME}`, JSON.stringify(voiceDraft));
  expect(getChatDraftValue(chatId)).toBe("voice");
  // The chat now has both kinds of draft, and the text is the one reported.
  prefService.setSetting(`draft_${chatId}_${ME}`, JSON.stringify({ value: "hi" }));
  expect(getChatDraftValue(chatId)).toBe("hi");

  await corvelService.deleteSingleChat({ chatId });
  expect(getChatDraftValue(chatId)).toBe("");
  expect(await device.files.exists(recording)).toBe(false);
});

test("deleting everything leaves a device on which a new database opens", async () => {
  await corvelService.set({ userNumber: ME, userName: "Ada", authToken: "t1" });
  await prefService.deleteEverythingAndRestart();
  expect(device.credentials.getMultipleInternetCredentials()).toEqual({});
  await restartDatabase();
  // A null row spreads to an empty record, so this shows that nothing of the account was left to
  // load.
  expect(await corvelService.init()).toEqual({});
});

test("backup fields are read in any spelling and never leave with the profile", () => {
  const row = {
    userName: "Ada",
    yb_includemedia: 1,
    yb_isEnabled: "0",
    yb_network: "wifiCellular",
  };
  // Each field is looked up in its own spelling, then in lower case, and the lower-case key is
  // deleted. So `yb_includemedia: 1` becomes `yb_includeMedia: true`, "0" becomes false, and the
  // absent schedule gets its default.
  normaliseYarvoBackupFields(row);
  expect(row).toMatchObject({
    yb_includeMedia: true,
    yb_isEnabled: false,
    yb_network: "wifiCellular",
    yb_schedule: 1,
  });
  // Stripping works on a copy, which is why `row` still has `yb_network` afterwards.
  expect(stripYarvoBackupFields(row)).toEqual({ userName: "Ada" });
  expect(row).not.toHaveProperty("yb_includemedia");
  expect(row).toHaveProperty("yb_network");
});
