import type { Corvel } from "@/core/corvel/record";
import { tolerate } from "@/core/debugLog";
import type { SqlResult } from "@/device";
import { padNumber } from "@/wire/numbers";
import { currentAccount } from "../engine/account";
import { deleteRows, findRow, readRows, updateRows, write, writeAll } from "../engine/execute";
import { insertStatement, updateStatement } from "../engine/statements";
import { isTableName, tableOf } from "../schema/catalogue";
import { inTurn } from "./inTurn";
import { mirrorIntoRemembered } from "./rememberedRow";
import { deleteSecrets, saveSecrets } from "./secrets";
import { userFrom, valuesForInsert, valuesForUpdate } from "./userRow";

async function readUser(userNumber: string): Promise<Corvel | null> {
  const row = await findRow("user", { userNumber });
  return row && userFrom(row);
}

/** A lockout blanks the remembered digest, and the next save of the user must not undo that. */
async function mirror(userNumber: string, user: Corvel): Promise<void> {
  const counts = [
    await findRow("lockedAccounts", { userNumber }),
    await findRow("lockedPasswords", { userNumber }),
  ];
  const isLockedOut = counts.some((count) => count?.startTime);
  await mirrorIntoRemembered(userNumber, isLockedOut ? { ...user, password: null } : user);
}

/** Never rejects. */
export function getUserByYarvoNumber(number: string): Promise<Corvel | null> {
  const userNumber = padNumber(number);
  const reading = inTurn(userNumber, () => readUser(userNumber));
  return tolerate("Reading an account", reading, null);
}

/** Of all accounts that have anything on this phone, whether its list still names them or not. */
export async function getStoredAccounts(): Promise<string[]> {
  const rows = await readRows<{ userNumber: string }>("SELECT userNumber FROM user");
  return rows.map(({ userNumber }) => userNumber);
}

/** Stores the record over the account's row, or as a new one. Null without a user number. */
export async function addUser(given: Corvel): Promise<Corvel | null> {
  const record = structuredClone(given);
  const userNumber = padNumber(record.userNumber ?? "");
  if (!userNumber) return null;
  return inTurn(userNumber, async () => {
    // A new PIN may open nothing here before the mailed code has come. A kill in between mustn't leave it without that.
    if (record.isPinUnconfirmed) {
      const { is2FAVerified, isPinUnconfirmed } = record;
      await updateRows("user", { is2FAVerified, isPinUnconfirmed }, { userNumber });
    }
    // Secrets first: a kill in between must not leave an account without its private key.
    await saveSecrets(userNumber, { ...record, decoyPin: record.decoyPin ?? "" });
    const [updated] = await writeAll([
      updateStatement("user", valuesForUpdate(record), { userNumber }),
      insertStatement("user", valuesForInsert(userNumber, record), { onConflict: "ignore" }),
    ]);
    const user = await readUser(userNumber);
    if (user && updated?.rowsAffected) await mirror(userNumber, user);
    return user;
  });
}

export function updateWrongPinCount(number?: string): Promise<Corvel | null> {
  const userNumber = padNumber(number || currentAccount());
  return inTurn(userNumber, async () => {
    await write(
      "UPDATE user SET wrongCount = wrongCount + 1, onScreenCount = onScreenCount + 1 WHERE userNumber = ?",
      [userNumber],
    );
    return readUser(userNumber);
  });
}

export function resetWrongPinCount(number?: string): Promise<SqlResult> {
  const userNumber = padNumber(number || currentAccount());
  return inTurn(userNumber, () =>
    updateRows("user", { wrongCount: 0, onScreenCount: 0 }, { userNumber }),
  );
}

/** What was typed has been judged, or no longer counts. */
export async function forgetReverseTyped(number: string): Promise<void> {
  await updateRows("user", { reverseTypedAt: null }, { userNumber: padNumber(number) });
}

export async function noteNewerPin(number: string, newerPin: string | null): Promise<void> {
  await updateRows("user", { newerPin }, { userNumber: padNumber(number) });
}

/** Deletes the account's row and its secrets. */
export function deleteQuonFromUsers(number: string): Promise<void> {
  const userNumber = padNumber(number);
  return inTurn(userNumber, async () => {
    await deleteRows("user", { userNumber });
    await deleteSecrets(userNumber);
  });
}

/** The signed-in account's rows of a table, or all rows of one that belongs to the device. */
export async function getUserData(tableName: string): Promise<object[]> {
  if (!isTableName(tableName)) throw new Error("There is no such table");
  const account = currentAccount();
  if (tableName === "user") {
    const user = await inTurn(account, () => readUser(account));
    return user ? [user] : [];
  }
  const { owner } = tableOf(tableName);
  return owner
    ? readRows(`SELECT * FROM ${tableName} WHERE ${owner} = ?`, [account])
    : readRows(`SELECT * FROM ${tableName}`);
}
