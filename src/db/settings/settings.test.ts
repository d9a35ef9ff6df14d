/*
 * Tests named settings and the copies of the signed-in number through `dbService` and `dbStorage`.
 * The cases cover value types, overlapping writes, the separation of owners, and a restart in the
 * middle of a session.
 */
import { killApp, ME, OTHER, phone, signInAs, withFreshDatabase } from "@testing/database";
import { expect, test } from "vitest";
import { globalState } from "@/core/globalState";
import { dbService, dbStorage } from "@/db";

withFreshDatabase();

test("a value comes back with the type it was written with", async () => {
  // `true` and `"true"` are stored as the same text, so only the stored type tells them apart.
  for (const value of [true, "true", 0, "", 'it\'s: "so"\n', [1, "2"], { a: { b: null } }]) {
    await dbService.setSettingByName("value", value);
    expect(await dbService.getSettingByName("value")).toEqual(value);
  }
  expect(await dbService.getSettingByName("never written")).toBeNull();
});

test("two quick writes of a new name leave one row", async () => {
  await Promise.all([1, 2].map((value) => dbService.setSettingByName("value", value)));
  // The later write wins, and the number 2 lies in the row as text.
  expect(await dbService.getUserSettings()).toMatchObject([{ settingValue: "2" }]);
});

test("accounts and the device each have their own values", async () => {
  // The owner is settled when the call is made. These two belong to ME and to the device, although
  // OTHER signs in before they are awaited.
  const writes = [
    dbService.setSettingByName("value", "mine"),
    dbService.setSettingByName("value", "device", true),
  ];
  signInAs(OTHER);
  await Promise.all([...writes, dbService.setSettingByName("value", "other")]);
  // Deletes the values of OTHER alone, who is signed in by now.
  await dbService.deleteAllSettings();

  expect(await dbService.getSettingByName("value")).toBeNull();
  expect(await dbService.getSettingByNameForSpecificUser("value", ME)).toBe("mine");
  // With nobody signed in, a plain read goes to the device's values.
  signInAs(null);
  expect(await dbService.getSettingByName("value")).toBe("device");
});

test("the stored values reject where there is nothing truthy", async () => {
  await dbStorage.setDBStorage("on", true);
  await dbStorage.setDBStorage("off", false);
  expect(await dbStorage.getDBStorage("on")).toBe(true);
  await expect(dbStorage.getDBStorage("off")).rejects.toThrow();
});

test("the signed-in number is restored after a kill, and cleared from all four places", async () => {
  const copies = async () => [
    globalState.currentUser,
    phone.settings.getSetting("currentUser"),
    phone.credentials.getItemsInSharedKeyChain("currentUser"),
    await dbService.getCurrentUser(),
  ];
  // Both numbers are set at once, and the later one has to win in all four places.
  await Promise.all([ME, OTHER].map(dbStorage.setCurrentUserNumber));
  await killApp();
  signInAs(null);
  await dbStorage.getCurrentUserNumber();
  expect(await copies()).toEqual([OTHER, OTHER, OTHER, OTHER]);

  // The restore starts its read before the sign-out. What it read is outdated by then and must not
  // bring the account back.
  await Promise.all([dbStorage.getCurrentUserNumber(), dbStorage.clearCurrentUserNumber()]);
  expect(await copies()).toEqual([null, "", undefined, ""]);
  await expect(dbStorage.getCurrentUserNumber()).rejects.toThrow();
});
