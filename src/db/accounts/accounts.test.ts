/*
 * Runs the account tables through dbService against a test database and a simulated phone. Users
 * and remembered accounts are saved, killed and read back, with their secrets looked for in the
 * rows. Wrong guesses are counted up to lockouts under a clock that the tests move. Linked devices
 * and launch links are checked for duplicates. Many calls name no account and so depend on who is
 * signed in at that moment.
 */
import { killApp, ME, OTHER, phone, signInAs, withFreshDatabase } from "@testing/database";
import { expect, onTestFinished, test, vi } from "vitest";
import type { Corvel } from "@/core/corvel";
import { getAccurateTime } from "@/core/time/clock";
import { setClock } from "@/core/time/serverClock";
import { dbService } from "@/db";
import { readRows } from "../engine/execute";
import { EWrongPinTimes } from "./wrongPinTimes";

withFreshDatabase();

/**
 * Apart from the second digit, these values start with "secret-", so one search for that text
 * finds a leak in a row or in the credentials.
 */
const SECRETS = {
  pin: "secret-pin",
  decoyPin: "secret-decoy",
  digitPin: ["secret-1", "2"],
  password: "secret-password",
  privateKey: "secret-key",
  authToken: "secret-auth",
  x_access_token: "secret-access",
  unAuthToken: "secret-device",
};
const ada: Corvel = { userNumber: ME, userName: "Ada", publicKey: "public", ...SECRETS };

test("a user comes back whole after a kill, with no secret in any row", async () => {
  await dbService.addUser(ada);
  await dbService.addRemeberAccount(ada);
  await dbService.addUser({ ...ada, userName: "Ada L" });
  await killApp();

  const whole = { ...ada, userName: "Ada L" };
  expect(await dbService.getUserByYarvoNumber(ME)).toMatchObject(whole);
  expect(await dbService.getUserData("user")).toMatchObject([whole]);
  expect(await dbService.getRememberAccount(ME)).toMatchObject({ password: SECRETS.password });
  for (const table of ["user", "rememberAccounts"]) {
    expect(JSON.stringify(await readRows(`SELECT * FROM ${table}`))).not.toContain("secret-");
  }

  await Promise.all([dbService.deleteUser(), dbService.deleteRememberAccount(ME)]);
  const left = Object.values(phone.credentials.getMultipleInternetCredentials());
  expect(left.join()).not.toContain("secret-");
});

test("defaults fill only what is missing, and quick saves leave one row", async () => {
  // The saves start together, so none may overwrite what another has stored. The number ending in
  // ".0" must reach the same row. A stored 0 stays, a null gives way to the default, and the udid
  // becomes this phone's, whatever was passed in.
  await Promise.all([
    dbService.addUser({ ...ada, udid: "elsewhere", enableMessageNotification: 0, hideDS: null }),
    dbService.addUser({ userNumber: `${ME}.0`, email: "ada@example.org", hideQuon: null }),
    dbService.addUser({ userNumber: ME, isEnabledTwoFactor: true }),
  ]);
  expect(await readRows("SELECT user_id FROM user")).toHaveLength(1);
  expect(await dbService.getUserByYarvoNumber(ME)).toMatchObject({
    userName: "Ada",
    privateKey: SECRETS.privateKey,
    email: "ada@example.org",
    udid: phone.info.uniqueId,
    enableMessageNotification: 0,
    hideDS: true,
    hideQuon: true,
    pinLength: 4,
    yb_schedule: 1,
  });
  expect(await dbService.addUser({ userName: "Nobody" })).toBeNull();
});

test("saving another account's user leaves the signed-in account's entry alone", async () => {
  const bob = { userNumber: OTHER, userName: "bob", password: "bob's" };
  for (const user of [bob, ada]) {
    await dbService.addUser(user);
    await dbService.addRemeberAccount(user);
  }
  await dbService.addUser({ ...bob, userName: "Bob", password: "new" });
  expect(await dbService.getRememberdAccounts()).toMatchObject([
    { userName: "Ada", password: SECRETS.password },
    { userName: "Bob", password: "new" },
  ]);
  // Both accounts have an entry, but just Bob's number is listed here.
  expect(await dbService.getRememberAccountNumbers()).toEqual([{ userNumber: OTHER }]);
});

test("neither a stale badge nor a saved user brings back a password that a lockout blanked", async () => {
  await dbService.addUser(ada);
  await dbService.addRemeberAccount(ada);
  // This copy is read before the lockout blanks the password. Writing it back later must change
  // the unread count and nothing about the password.
  const [stale] = await dbService.getLastFiveRememberdAccount();
  await dbService.addLockedAccount({ userNumber: ME }, 3);
  await dbService.addLockedAccount({ userNumber: ME });
  await dbService.updateRememberedAccountPassword(ME);
  await dbService.addUser(ada);
  if (stale) await dbService.updateRememberdAccountCount({ ...stale, unreadCount: 3 });
  expect(await dbService.getRememberAccount(ME)).toMatchObject({ password: "", unreadCount: 3 });
});

test("signing in again takes an account off the signed-out list and keeps its first date", async () => {
  await dbService.addRemeberAccount(ada);
  // The account is signed out here, so that the next sign-in has an entry to take off the list and
  // a first date to keep.
  await dbService.updateRememberAccount(ME, true);
  const signedOut = await dbService.getLastLoggedOutAccount();
  await dbService.addRemeberAccount(ada);
  expect(await dbService.getLastLoggedOutAccount()).toBeNull();
  expect(await dbService.getRememberAccount(ME)).toMatchObject({ dateAdded: signedOut?.dateAdded });
});

test("wrong attempts climb the ladder of lockouts, however fast they come", async () => {
  const { FIFTEEN_MINUTES, ONE_HOUR, TWELVE_HOUR, ONE_DAY, PERMANENT } = EWrongPinTimes;
  // All ten start before one has finished, yet each must count on from the one before. Two
  // attempts that read the same count would leave a number out of the list below.
  const [first, ...later] = await Promise.all(
    Array.from({ length: 10 }, () => dbService.addLockedAccount({ userNumber: ME }, 1)),
  );
  expect(first).toBeUndefined();
  expect(later.map((state) => [state?.wrongCount, state?.totalDuration])).toEqual([
    [2, null],
    [3, null],
    [4, FIFTEEN_MINUTES],
    [5, FIFTEEN_MINUTES],
    [6, ONE_HOUR],
    [7, TWELVE_HOUR],
    [8, ONE_DAY],
    [9, PERMANENT],
    [10, PERMANENT],
  ]);
  // These are the fifth and the fourth attempt: a guess during the fifteen minutes raises the
  // count but doesn't start the lockout afresh.
  expect(later[3]?.startTime).toBe(later[2]?.startTime);

  await killApp();
  expect(await dbService.getLockedAccount(ME)).toMatchObject({ wrongCount: 10 });
  await dbService.deleteLockedAccount(ME);
  expect(await dbService.getLockedAccount(ME)).toBeNull();
});

test("guesses a month apart don't add up, but whoever sets the phone's clock ahead gets no new ones", async () => {
  // Only Date is faked, so real timers still run for whatever waits on them.
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  // Moves the clock on by so many days, lets the server confirm the new time unless told
  // otherwise, then guesses wrongly once and returns the stored count.
  async function guessAfter(days: number, isToldTime = true): Promise<number> {
    vi.setSystemTime(Date.now() + days * 24 * 3_600_000);
    if (isToldTime) setClock(Date.now(), Date.now());
    await dbService.addLockedAccount({ userNumber: ME });
    return Number((await dbService.getLockedAccount(ME))?.wrongCount);
  }
  const counts: number[] = [];
  for (const days of [0, 1, 29, 31, 31, 20]) counts.push(await guessAfter(days));
  // A guess after 1 or 29 days adds to the count, giving 2 and 3. Each gap of 31 days starts again
  // at 1, and the 20 days after that make it 2.
  expect(counts).toEqual([1, 2, 3, 1, 1, 2]);
  // The same 31 days don't reset the count when the server hasn't confirmed them: 2 becomes 3. The
  // next guess makes 4, which brings the lockout of 900 seconds.
  expect(await guessAfter(31, false), "by the phone's clock").toBe(3);
  expect(await guessAfter(0), "after a guess at an uncertain time").toBe(4);
  expect(await dbService.getLockedAccount(ME)).toMatchObject({ totalDuration: 900 });
  expect(await guessAfter(31)).toBe(1);
  expect(await dbService.getLockedAccount(ME)).toMatchObject({ totalDuration: null });
  // Guesses on until the count is 9, where the lockout is permanent. From there even a confirmed
  // month no longer resets it.
  while ((await guessAfter(0)) < 9);
  expect(await guessAfter(31), "after a lockout for good").toBe(10);
});

test("a lockout from a time when the clock ran ahead lasts no longer than any other", async () => {
  const now = getAccurateTime();
  const lockout = {
    wrongCount: 4,
    totalDuration: 900,
    guessedAt: now,
    hidden: 0,
    hiddenSince: null,
  };
  await dbService.addLockedAccount({ userNumber: ME });
  // The start lies eight hours ahead, which would stretch fifteen minutes to more than eight
  // hours. Reading it must bring the start back to about now.
  await dbService.restoreLockedAccount(ME, { ...lockout, startTime: now + 8 * 3_600_000 });
  const begun = await dbService.getLockedAccount(ME);
  expect(begun).toMatchObject(lockout);
  expect(Number(begun?.startTime) - now).toBeLessThan(60_000);
  // A second read gives the same start, so looking at a lockout doesn't prolong it.
  expect(await dbService.getLockedAccount(ME)).toEqual(begun);
});

test("the wrong-PIN counters rise together and reset together", async () => {
  await dbService.addUser(ada);
  await dbService.updateWrongPinCount();
  // One call names the account and the other leaves it out, yet both raise the same counters to 2.
  expect(await dbService.updateWrongPinCount(ME)).toMatchObject({
    wrongCount: 2,
    onScreenCount: 2,
  });
  await dbService.resetWrongPinCount();
  expect(await dbService.getUserByYarvoNumber(ME)).toMatchObject({ wrongCount: 0 });
});

test("a linked device is stored once for each account", async () => {
  // The record names OTHER, but the row goes to the account passed as an argument, by default the
  // one signed in. The first two saves therefore share a row, and the third makes another.
  const tablet = { deviceUdid: "tablet", deviceFor: OTHER, dateAdded: 1, dateUpdated: 1 };
  expect(await dbService.addOrUpdateUserDevice(tablet)).toBe("inserted");
  const again = { ...tablet, dateAdded: 2, dateUpdated: 2 };
  expect(await dbService.addOrUpdateUserDevice(again)).toBe("updated");
  signInAs(OTHER);
  expect(await dbService.addOrUpdateUserDevice(tablet)).toBe("inserted");
  // With OTHER signed in, this deletes OTHER's row alone. The row of ME keeps its first dateAdded
  // and has the later dateUpdated.
  await dbService.deleteAllUserDevices();
  expect(await dbService.getUserDeviceInfo(ME)).toMatchObject([
    { dateAdded: "1", dateUpdated: "2" },
  ]);
});

test("a link is stored once, and the user's own not at all", async () => {
  // The repeated "1" must leave a single row, and the link invited by ME none, so the list below
  // has one entry.
  for (const [created, invitationBy] of [
    ["1", OTHER],
    ["1", OTHER],
    ["2", ME],
  ]) {
    await dbService.addLaunchLink({ created, invitationBy });
  }
  await dbService.markLaunchLinkProcessed("1");
  expect(await dbService.getUserData("launchLinks")).toMatchObject([{ isProcessed: 1 }]);
  // The whole text is taken as the name of a table, and is refused as unknown instead of being
  // run.
  await expect(dbService.getUserData("user; DROP TABLE user")).rejects.toThrow("no such table");
});
