/*
 * Checks that what guards an account outlives a restart when the disk takes no more settings. A
 * table pairs each protection with a way to change it and a way to read it back, and one test
 * takes them all through the same steps: begin with room, flush, go offline, fill the disk,
 * change, restart, read. The later tests mostly save the guarding settings directly and follow
 * what comes next: room returns, a start is killed, or the database file is gone. A restart hands
 * back a new phone, and what the old one remembered has to be read from that.
 */
import { openServer } from "@testing/phones/messenger";
import { loadPhone } from "@testing/phones/phone";
import {
  enter,
  load as loadGuarded,
  openGuardedWith,
  PIN,
  WRONG_PIN,
} from "@testing/phones/security";
import { expect, test, vi } from "vitest";
import { DATABASE_FILE } from "@/db/engine/files";

/**
 * Both count seconds: 24 × 3600 and 7 × 86,400.
 */
const [DAY, WEEK] = [86_400, 604_800];
/** The settings store nothing more, and no room is kept for them. Only the database has some. */
const FULL = { sparesDatabase: true, keepsRoom: false };

/**
 * The exports are spread into one object, so of two with the same name the later module's wins.
 */
async function load() {
  return {
    ...(await loadGuarded()),
    ...(await import("@/core/corvel/accountSettings")),
    ...(await import("@/core/prefs/guardPrefs")),
    ...(await import("@/db/engine/connection")),
    ...(await import("@/services/security/dontAsk")),
    ...(await import("@/services/security/skipWindow")),
    ...(await import("@/services/security/protections")),
  };
}

type Phone = Awaited<ReturnType<typeof openPhone>>;
const openPhone = async () => openGuardedWith(await openServer(), load);

/** It was due yesterday. */
const letSelfDestruct = (phone: Phone) => phone.turnOnSelfDestruction(String(WEEK), -DAY);

interface Protection {
  /** Where there is still room. */
  begin?(phone: Phone): unknown;
  /**
   * Runs once the disk is full, so whatever it stores has to find its place without the settings.
   */
  change(phone: Phone): unknown;
  /** At the next start. */
  state(phone: Phone): unknown;
  /**
   * Compared by toEqual with the awaited state, so a list fits as well as a single value.
   */
  holds: unknown;
}

/**
 * Each key completes the title "a full phone remembers …".
 */
const PROTECTIONS: Record<string, Protection> = {
  "that the PIN is asked for again": {
    // The window has to be open first, or its absence after the restart would prove nothing.
    begin: (phone) => phone.openSkipWindow(),
    change: (phone) => phone.stopSkippingPin(),
    state: (phone) => [phone.isUnlockWaived(), phone.getDontAskChoice()],
    holds: [false, false],
  },
  "that a PIN was wrong": {
    change: (phone) => enter(phone, WRONG_PIN),
    // Without a lockout on record this is undefined, which fails against the expected 1.
    state: async (phone) => (await phone.dbService.getLockouts(phone.userNumber)).pin?.wrongCount,
    holds: 1,
  },
  "that chats were used which would destroy themselves": {
    begin: letSelfDestruct,
    // The right PIN counts as use, so a destruction that was due a day ago must no longer be due.
    change: (phone) => enter(phone, PIN),
    state: (phone) => phone.isSelfDestructDue(),
    holds: false,
  },
  "that they no longer do so": {
    begin: letSelfDestruct,
    change: (phone) => phone.turnOffSelfDestruction(),
    state: (phone) => phone.isSelfDestructDue(),
    holds: false,
  },
  "that an erasure is over": {
    begin: ({ guardPrefs, userNumber }) => guardPrefs.ERASURE_OWED.of(userNumber).save(true),
    async change({ guardPrefs, userNumber, dbService, device: { settings } }) {
      // The note shares its record with others, which needs room.
      vi.spyOn(settings, "assureSetting").mockImplementation((key) => {
        // Taking the key away and flushing is all that happens here, in place of a write that
        // needs room.
        settings.removeSetting(key);
        return settings.flush();
      });
      guardPrefs.ERASURE_OWED.of(userNumber).remove();
      // A full disk may refuse the flush. What counts is the state that the next start finds, so
      // the failure is swallowed.
      await settings.flush().catch(() => {});
      await dbService.getStoredAccounts();
    },
    state: ({ guardPrefs, userNumber }) => guardPrefs.ERASURE_OWED.of(userNumber).get(),
    holds: false,
  },
  "that the reverse PIN erases": {
    change: (phone) => phone.setProtection("isReversePinEnabled", true),
    state: (phone) => Boolean(phone.corvelService.get().isReversePinEnabled),
    holds: true,
  },
  "that the chats are hidden without a line": {
    change: (phone) => phone.setProtection("stealthWipeout", true),
    state: (phone) => Boolean(phone.corvelService.get().stealthWipeout),
    holds: true,
  },
};

test.each(Object.entries(PROTECTIONS))(
  "a full phone remembers %s",
  async (_, { begin, change, state, holds }) => {
    const ada = await openPhone();
    await begin?.(ada);
    // What begin has set must be stored while there is room, so that the change alone meets the
    // full disk.
    await ada.device.settings.flush();
    await ada.goOffline();
    ada.device.setDiskFull(true, FULL);
    await change(ada);
    const next = await ada.restart();
    expect(await state(next)).toEqual(holds);
  },
);

test("a full phone remembers whatever guards its owner, and forgets it again once there is room", async () => {
  const ada = await openPhone();
  const { guardPrefs, userNumber } = ada;
  // Reads the raw settings under each key, past the guardPrefs themselves, with the account's
  // number filled in.
  const stored = (phone: Phone) =>
    Object.values(guardPrefs).map(({ key }) =>
      phone.device.settings.getSetting(key.replace("{account}", userNumber)),
    );
  await ada.goOffline();
  ada.device.setDiskFull(true, FULL);
  // The same number goes into every setting whatever its type, since only its being kept matters.
  for (const { of } of Object.values(guardPrefs)) await of(userNumber).save(7 as never);
  const noted = stored(ada);
  expect(noted).not.toContain("");

  const next = await ada.restart();
  // Its owner has typed the PIN, which ends what a decoy has left.
  const ended = Object.values(guardPrefs).indexOf(guardPrefs.SHOWN_EMPTY);
  // with() returns a copy in which the one entry differs, so all others must be exactly as noted
  // before the restart.
  expect(stored(next)).toEqual(noted.with(ended, ""));
  next.device.setDiskFull(false);
  for (const { of } of Object.values(next.guardPrefs)) of(userNumber).remove();
  // The database answers in turn.
  await Promise.all([next.device.settings.flush(), next.dbService.getStoredAccounts()]);
  // Only another start shows that the removals were stored, and that the database doesn't bring
  // the old values back.
  const last = await next.restart();
  expect(new Set(stored(last))).toEqual(new Set([""]));
});

const hoursOf = ({ guardPrefs, userNumber }: Phone) => guardPrefs.DONT_ASK_HOURS.of(userNumber);

/** The database has kept a choice, and now there is room again. */
async function openWithKept(hours: number): Promise<Phone> {
  const ada = await openPhone();
  await ada.goOffline();
  ada.device.setDiskFull(true, FULL);
  await hoursOf(ada).save(hours);
  ada.device.setDiskFull(false);
  return ada;
}

test.each([
  ["chosen", 24, (phone: Phone) => hoursOf(phone).set(24)],
  ["removed", 12, (phone: Phone) => hoursOf(phone).remove()],
])(
  "what was %s since there is room holds, though the app is killed at once",
  async (_, hours, change) => {
    const ada = await openWithKept(168);
    // Set before the change, so that the app dies with the very first request which that causes.
    ada.device.killAfter(0);
    change(ada);
    // The killed app may reject this. It only gives the change its chance to reach the database.
    await ada.dbService.getStoredAccounts().catch(() => {});
    expect(hoursOf(await ada.restart()).get()).toBe(hours);
  },
);

test("a full phone remembers it through a start that is killed, even if the app was left and opened again amid that", async () => {
  const ada = await openPhone();
  await ada.goOffline();
  ada.device.setDiskFull(true, FULL);
  await hoursOf(ada).save(168);
  // The device alone restarts here. The next restart comes right after the database has opened,
  // which is the kill amid the start.
  const started = ada.device.restart();
  await loadPhone(started, async () => {
    const { dbService } = await import("@/db");
    await Promise.all([dbService.initDb(), dbService.initDb()]);
    // What the start does to the database without waiting for it comes first.
    await dbService.getStoredAccounts();
  });
  const { guardPrefs } = await loadPhone(started.restart(), async () => {
    await (await import("@/db")).dbService.initDb();
    return import("@/core/prefs/guardPrefs");
  });
  expect(guardPrefs.DONT_ASK_HOURS.of(ada.userNumber).get()).toBe(168);
});

// The copy is made while the database still keeps 168. The 24 is saved with room, and after the
// database file is removed the old 168 must not return with the copy.
test("a copy of the database brings nothing back that it had kept for the settings", async () => {
  const ada = await openWithKept(168);
  await ada.dbService.proceedDatabaseBackup();
  await hoursOf(ada).save(24);
  await ada.closeDB();
  await ada.device.database.remove(DATABASE_FILE);
  expect(hoursOf(await ada.restart()).get()).toBe(24);
});

test("a new PIN that waits for the mailed code never lies here without that, whenever the app is killed", async () => {
  let ada = await openPhone();
  await ada.corvelService.set({ isEnabledTwoFactor: true, is2FAVerified: true });
  await ada.goOffline();
  const kept: unknown[] = [];
  // Each round dies one request later: "new 0" at once, "new 3" after three. So the kill falls
  // between any two writes that the change makes within that reach.
  for (let requests = 0; requests < 10; requests++) {
    const pin = `new ${requests}`;
    ada.device.killAfter(requests);
    const waits = { is2FAVerified: false, isPinUnconfirmed: true };
    await ada.corvelService.set({ pin, ...waits }).catch(() => {});
    ada = await ada.restart();
    const { pin: found, is2FAVerified, isPinUnconfirmed } = ada.corvelService.get();
    // Rounds in which the old PIN survived say nothing about the new one's flags, and are left
    // out.
    if (found === pin) kept.push([Boolean(is2FAVerified), Boolean(isPinUnconfirmed)]);
    // Back to a confirmed state, so that a wrong flag in the next round can't be left over from
    // this one.
    await ada.corvelService.set({ is2FAVerified: true, isPinUnconfirmed: false });
  }
  // More than one round must have stored its PIN, or the kills came too early to test anything.
  expect(kept.length).toBeGreaterThan(1);
  expect(new Set(kept.map(String))).toEqual(new Set(["false,true"]));
});
