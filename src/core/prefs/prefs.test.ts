/*
 * Checks the declared preferences and secrets against an in-memory device: how stored text reads
 * back, what a full disk loses, and whose a key is. The later tests walk the declaration tables
 * themselves, so a declaration added there is covered without a test of its own. `keyOf` turns its
 * key template into a real key, `storeEverything` fills both stores, and the removal tests compare
 * the keys that are left.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { device, installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { onChoiceLost, prefs, secrets } from ".";
import { backupPrefs, backupSecrets } from "./backupPrefs";
import type { Declaration } from "./declare";
import { removePrefsAndSecrets, removePrefsOfChat, storedPrefs, storedSecrets } from "./owners";
import { shelfOf } from "./shelves";

const [ADA, BEN] = ["111111111", "222222222"];
/**
 * The id holds both accounts' numbers, so Ben's number in a key doesn't yet make that key his.
 */
const CHAT = `chat_room_${ADA}_${BEN}`;

beforeEach(() => installDevice(createMemoryDevice()));

// Text that can't be read gives the default: "soon" parses to NaN, hence 12. A switch that is on
// by default is off only for "false".
test.each([
  ["disablePinDuration", "", 12],
  ["disablePinDuration", "soon", 12],
  ["disablePinDuration", "24", 24],
  ["isPinDisabledByMe", "", true],
  ["isPinDisabledByMe", "false", false],
  ["isDecoyModeEnabled", "false", false],
  ["CLEAR_STICKERS", "1", true],
  ["sdui_dismissed", "{damaged", {}],
  ["sdui_dismissed", JSON.stringify('{"twice":0}'), { twice: 0 }],
  ["LAST_USED_STICKER_PACK", "[]", null],
] as const)("%s holding %j reads as %j", (name, stored, expected) => {
  device.settings.setSetting(name, stored);
  expect(prefs[name].get()).toEqual(expected);
});

test("on a full phone somebody hears of his own words, and not of the app's notes", async () => {
  const phone = createMemoryDevice();
  installDevice(phone);
  phone.setDiskFull(true);
  const lost = vi.fn();
  // `onChoiceLost` returns what ends the listening, and that has to run even if an expectation
  // fails.
  onTestFinished(onChoiceLost(lost));

  prefs.routeName.set("messages");
  await expect(device.settings.flush()).rejects.toThrow("full");
  expect(lost).not.toHaveBeenCalled();
  prefs.draft.of(CHAT, ADA).set({ value: "half a sentence" });
  await expect.poll(() => lost.mock.calls).toHaveLength(1);
});

test("a full phone keeps what its owner chooses for the PIN, and tells her if it can't", async () => {
  const phone = createMemoryDevice();
  installDevice(phone);
  const lost = vi.fn();
  onTestFinished(onChoiceLost(lost));
  const hours = prefs.DONT_ASK_HOURS.of(ADA);
  // Stored while there is room, so that a stale 168 would show after the restart.
  await hours.save(168);
  phone.setDiskFull(true, { sparesDatabase: true });
  hours.set(12);
  await hours.save(12);
  installDevice(phone.restart());
  expect([prefs.DONT_ASK_HOURS.of(ADA).get(), lost.mock.calls]).toEqual([12, []]);
});

function keyOf({ key }: Declaration, account: string, friend: string): string {
  // For Ada, `{account}_{chat}` becomes `111111111_chat_room_111111111_222222222`.
  const parts: Record<string, string> = { account, friend, chat: CHAT, name: "1700000000000" };
  return key.replace(/\{(\w+)\}/g, (_, part) => parts[part] ?? "");
}

test.each([
  ["preference", { ...prefs, ...backupPrefs }, storedPrefs],
  ["secret", { ...secrets, ...backupSecrets }, storedSecrets],
] as const)("no %s is taken for another", (_, table, stored) => {
  for (const [name, declared] of Object.entries<Declaration>(table)) {
    expect(declared.key).toMatch(/^[\w{}]+$/);
    // Several patterns may fit one key. `{account}_devicePrivateKey` also fits `{account}_{chat}`,
    // but spells 26 characters against 10 without the chat, so it is tried first.
    expect(stored.claimOn(keyOf(declared, ADA, BEN))?.name).toBe(name);
  }
});

test("a start waits for every preference but those of friends and chats", () => {
  for (const declared of Object.values<Declaration>({ ...prefs, ...backupPrefs })) {
    const isLate = declared.owner === "friend" || declared.owner === "chat";
    const shelf = shelfOf(keyOf(declared, ADA, BEN));
    // The key stands on both sides so that a failure names the declaration.
    expect([declared.key, ["later", "alone"].includes(shelf)]).toEqual([declared.key, isLate]);
  }
});

/** Two accounts on one device, each the other's friend, with every value there is. */
async function storeEverything(): Promise<void> {
  for (const [account, friend] of [
    [ADA, BEN],
    [BEN, ADA],
  ] as const) {
    for (const declared of Object.values({ ...prefs, ...backupPrefs })) {
      device.settings.setSetting(keyOf(declared, account, friend), "x");
    }
    for (const declared of Object.values({ ...secrets, ...backupSecrets })) {
      await device.credentials.setInternetCredentialsForServer(
        keyOf(declared, account, friend),
        "x",
      );
    }
  }
}

const storedKeys = () => Object.keys({ ...storedPrefs.readAll(), ...storedSecrets.readAll() });

test("a removed account leaves nothing of its own, and takes nothing of another's", async () => {
  await storeEverything();
  // The chat's id is cut out first, or Ada's own draft in that chat would count as Ben's.
  const others = storedKeys().filter((key) => !key.replace(CHAT, "").includes(BEN));

  await removePrefsAndSecrets(BEN, "account");

  // The added key survives, but the filter above dropped it for containing Ben's number. Its
  // mirror image, `111111111_222222222`, has to be gone.
  expect(storedKeys().sort()).toEqual([...others, `${BEN}_${ADA}`].sort());
});

test("an erased chat loses its preferences for that account alone", async () => {
  await storeEverything();
  removePrefsOfChat(CHAT, ADA);

  const left = Object.keys(storedPrefs.readAll()).filter((key) => key.includes(CHAT));
  expect(left).toContain(`draft_${CHAT}_${BEN}`);
  // A key that names no account fails here too, so what the accounts share for the chat must also
  // be erased.
  expect(left.filter((key) => storedPrefs.claimOn(key)?.account !== BEN)).toEqual([]);
});
