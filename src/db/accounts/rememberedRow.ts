import { getAccurateTime } from "@/core/time/clock";
import { updateRows } from "../engine/execute";
import type { Values } from "../engine/statements";
import type { Row } from "../schema/catalogue";
import { readRememberedPassword, saveRememberedPassword } from "./secrets";

/** An account that has signed in on this device and can be switched to. */
export interface RememberedAccountRecord {
  userNumber: string;
  userName: string;
  /** The password digest; empty once a lockout has blanked it. */
  password: string;
  imageUrl: string;
  thumbLocalUrl: string;
  lastUpdate: number;
  dateAdded: number;
  unreadCount: number;
  isCountSeen: boolean;
  /** The account stays in the list after signing out. */
  isRemembered: boolean;
}

/** A user record will do. A field that is left out keeps its stored value. */
export interface RememberedAccountInput {
  userNumber?: string | null;
  userName?: string | null;
  password?: string | null;
  imageUrl?: string | null;
  thumbLocalUrl?: string | null;
  dateAdded?: number | string | null;
}

export function rememberedAccountFrom(row: Row<"rememberAccounts">): RememberedAccountRecord {
  return {
    userNumber: row.userNumber,
    userName: row.userName,
    password: readRememberedPassword(row.userNumber),
    imageUrl: row.imageUrl ?? "",
    thumbLocalUrl: row.thumbLocalUrl ?? "",
    lastUpdate: row.lastUpdate ?? 0,
    dateAdded: row.dateAdded ?? 0,
    unreadCount: row.unreadCount ?? 0,
    isCountSeen: row.isCountSeen === 1,
    isRemembered: row.isRemembered === 1,
  };
}

export function profileColumns(record: RememberedAccountInput) {
  return {
    userName: record.userName ?? undefined,
    imageUrl: record.imageUrl,
    thumbLocalUrl: record.thumbLocalUrl,
    dateAdded: record.dateAdded ?? undefined,
    lastUpdate: getAccurateTime(),
  };
}

/** Brings an account's entry up to date. False, and nothing is kept, when it isn't remembered. */
export async function mirrorIntoRemembered(
  userNumber: string,
  record: RememberedAccountInput,
  more?: Values<"rememberAccounts">,
): Promise<boolean> {
  const values = { ...profileColumns(record), ...more };
  const { rowsAffected } = await updateRows("rememberAccounts", values, { userNumber });
  if (rowsAffected === 0) return false;
  if (typeof record.password === "string") {
    await saveRememberedPassword(userNumber, record.password);
  }
  return true;
}
