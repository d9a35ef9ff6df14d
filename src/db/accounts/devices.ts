import { type Asked, createNewestWord } from "@/core/async/newestWord";
import { prefs } from "@/core/prefs";
import { device } from "@/device";
import { currentAccount, requireAccount } from "../engine/account";
import { deleteRows, findRows, writeAll } from "../engine/execute";
import { insertStatement, pickColumns, updateStatement, type Values } from "../engine/statements";
import { type Column, givenColumns, type Row } from "../schema/catalogue";

/** One of the devices linked to an account, this one included. */
export type UserDeviceRecord = Row<"userDevices">;

const KEPT: readonly Column<"userDevices">[] = ["deviceFor", "deviceUdid", "dateAdded"];
const UPDATED = givenColumns("userDevices").filter((column) => !KEPT.includes(column));

/** Since when the device lists of the accounts are known. */
const words = createNewestWord();

/** Right before each write. Throws an `OutrunError` once what the server has listed is outdated. */
function noteWrite(account: string, asked?: Asked): void {
  if (asked === undefined) words.noteChange(account);
  else words.take(account, asked);
}

export async function addOrUpdateUserDevice(
  record: Values<"userDevices"> & { deviceUdid: string },
  deviceFor = requireAccount(),
  asked?: Asked,
): Promise<"updated" | "inserted"> {
  noteWrite(deviceFor, asked);
  const key = { deviceFor, deviceUdid: record.deviceUdid };
  const values = pickColumns(record, UPDATED);
  const [updated] = await writeAll([
    updateStatement("userDevices", values, key),
    insertStatement(
      "userDevices",
      { ...values, ...key, dateAdded: record.dateAdded },
      { onConflict: "ignore" },
    ),
  ]);
  return updated?.rowsAffected ? "updated" : "inserted";
}

export function getUserDeviceInfo(account = currentAccount()): Promise<UserDeviceRecord[]> {
  return findRows("userDevices", { deviceFor: account });
}

/** Whether there is nobody else to tell, and no copy to make. Not while the server has yet to say so. */
export async function isOnlyDevice(account = currentAccount()): Promise<boolean> {
  const devices = await getUserDeviceInfo(account);
  const isThis = ({ deviceUdid }: UserDeviceRecord) => deviceUdid === device.info.uniqueId;
  return !prefs.DEVICES_UNKNOWN.of(account).get() && devices.every(isThis);
}

export async function deleteDeviceByUDID(
  deviceUdid: string,
  deviceFor = currentAccount(),
  asked?: Asked,
): Promise<void> {
  noteWrite(deviceFor, asked);
  await deleteRows("userDevices", { deviceFor, deviceUdid });
}

/** Other accounts on this device keep theirs. */
export async function deleteAllUserDevices(account = currentAccount()): Promise<void> {
  await deleteRows("userDevices", { deviceFor: account });
}
