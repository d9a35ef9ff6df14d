/*
 * Keeps the list of accounts that can be switched to on this device, with a row in
 * rememberAccounts for each and its password digest in the credential store. Reads join the two
 * through rememberedAccountFrom. Writes to a single account wait their turn in inTurn under its
 * padded number, so that no other such write comes between row and digest. Updates of all rows and
 * reads of the whole list run outside that queue.
 */
import { tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { padNumber } from "@/wire/numbers";
import { currentAccount } from "../engine/account";
import { deleteRows, findRow, insertRow, readRows, updateRows, write } from "../engine/execute";
import type { Values } from "../engine/statements";
import type { Row } from "../schema/catalogue";
import { inTurn } from "./inTurn";
import {
  mirrorIntoRemembered,
  profileColumns,
  type RememberedAccountInput,
  type RememberedAccountRecord,
  rememberedAccountFrom,
} from "./rememberedRow";
import { saveRememberedPassword } from "./secrets";

const SWITCHER_LENGTH = 5;

/**
 * The clauses become part of the SQL text as they are, so they must be fixed text, as both callers
 * pass.
 */
async function readAccounts(clauses: string): Promise<RememberedAccountRecord[]> {
  const rows = await readRows<Row<"rememberAccounts">>(`SELECT * FROM rememberAccounts ${clauses}`);
  return rows.map(rememberedAccountFrom);
}

/**
 * A number without an entry matches no row, so nothing is changed or created.
 */
async function change(number: string, values: Values<"rememberAccounts">): Promise<void> {
  const userNumber = padNumber(number);
  await inTurn(userNumber, () => updateRows("rememberAccounts", values, { userNumber }));
}

/** An account that is new here has nothing to catch up on from earlier versions of the app. */
function markAsNew(userNumber: string): void {
  globalState.userLoggedIn = true;
  prefs.newUpdateFetchDetailsV4.of(userNumber).set(true);
  prefs.UPDATE_PROCESS_COMPLETED.of(userNumber).set(true);
}

export async function addRemeberAccount(given: RememberedAccountInput): Promise<void> {
  // Copied before the wait for the turn, so that a caller changing its object meanwhile doesn't
  // alter what is stored.
  const record = { ...given };
  const userNumber = padNumber(record.userNumber ?? "");
  if (!userNumber) return;
  await inTurn(userNumber, async () => {
    // An existing entry is only refreshed: its badge stays, isRemembered is cleared, and the
    // digest changes only if a password was given. False means that no row matched, and a new one
    // follows.
    if (await mirrorIntoRemembered(userNumber, record, { isRemembered: false })) return;
    // Comes before the row, so that a failed save leaves no entry without its digest. A missing
    // password erases whatever digest was stored.
    await saveRememberedPassword(userNumber, record.password ?? "");
    await insertRow("rememberAccounts", {
      ...profileColumns(record),
      userNumber,
      userName: record.userName ?? "",
      password: "",
      dateAdded: getAccurateTime(),
      isCountSeen: false,
      unreadCount: 0,
      isRemembered: false,
    });
    markAsNew(userNumber);
  });
}

/** Updates the entry of the record's own account, whoever is signed in. */
export async function updateRememberdAccount(given: RememberedAccountInput): Promise<void> {
  const record = { ...given };
  const userNumber = padNumber(record.userNumber ?? currentAccount());
  // The false for an account without an entry is dropped, and nothing is stored.
  await inTurn(userNumber, () => mirrorIntoRemembered(userNumber, record));
}

/** Changes only the badge: the rest of a row that was read before a server call may be stale, its password too. */
export function updateRememberdAccountCount({
  userNumber,
  isCountSeen,
  unreadCount,
}: Pick<RememberedAccountRecord, "userNumber" | "isCountSeen" | "unreadCount">): Promise<void> {
  return change(userNumber, { isCountSeen, unreadCount });
}

export async function updateRememberAccountCountSeen(): Promise<void> {
  await write("UPDATE rememberAccounts SET isCountSeen = 1");
}

/**
 * The new lastUpdate also decides which account getLastLoggedOutAccount picks.
 */
export function updateRememberAccount(userNumber: string, isRemembered: boolean): Promise<void> {
  return change(userNumber, { isRemembered, lastUpdate: getAccurateTime() });
}

/** The start page names whoever is remembered. */
export async function forgetLastLoggedOut(): Promise<void> {
  await write("UPDATE rememberAccounts SET isRemembered = 0");
}

/** Blanks the digest, so that the account needs a full sign-in. */
export function updateRememberedAccountPassword(number: string): Promise<void> {
  const userNumber = padNumber(number);
  return inTurn(userNumber, () => saveRememberedPassword(userNumber, ""));
}

export function deleteRememberAccount(number: string): Promise<void> {
  const userNumber = padNumber(number);
  return inTurn(userNumber, async () => {
    // If deleting the row then fails, the entry left over has no digest to sign in with.
    await saveRememberedPassword(userNumber, "");
    await deleteRows("rememberAccounts", { userNumber });
  });
}

export function getRememberAccount(number: string): Promise<RememberedAccountRecord | null> {
  const userNumber = padNumber(number);
  return inTurn(userNumber, async () => {
    const row = await findRow("rememberAccounts", { userNumber });
    return row && rememberedAccountFrom(row);
  });
}

/** By name, capitals first. */
export function getAllRememberAccs(): Promise<RememberedAccountRecord[]> {
  return readAccounts("ORDER BY userName");
}

/** Never rejects. */
export function getRememberdAccounts(): Promise<RememberedAccountRecord[]> {
  return tolerate("Reading the remembered accounts", getAllRememberAccs(), []);
}

/** The first five by name. Never rejects. */
export async function getLastFiveRememberdAccount(): Promise<RememberedAccountRecord[]> {
  return (await getRememberdAccounts()).slice(0, SWITCHER_LENGTH);
}

export async function getLastLoggedOutAccount(): Promise<RememberedAccountRecord | null> {
  // The latest lastUpdate comes first, and SQLite sorts rows without one last.
  return (await readAccounts("WHERE isRemembered = 1 ORDER BY lastUpdate DESC"))[0] ?? null;
}
