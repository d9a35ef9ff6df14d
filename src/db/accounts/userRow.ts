/** Translates between an account's record and its row. */
import { normaliseYarvoBackupFields } from "@/core/corvel/backupFields";
import type { Corvel } from "@/core/corvel/record";
import { device } from "@/device";
import { isMemberOf } from "@/wire/enumeration";
import { EYarvoBackupNetwork, EYarvoBackupSchedule } from "@/wire/enums";
import { APP_VERSION } from "@/wire/version";
import type { Values } from "../engine/statements";
import { columnsOf, type Row } from "../schema/catalogue";
import { readSecrets, SECRET_FIELDS } from "./secrets";

const NEVER_WRITTEN = new Set<string>([
  "user_id",
  "userNumber",
  "channelAuthToken",
  "purgeMessage",
  // Written with the guess alone: a save that has begun before would undo it.
  "reverseTypedAt",
  // Written alone: a full phone has no room for the secrets, which a save of the record begins with.
  "newerPin",
  ...SECRET_FIELDS,
]);
const WRITTEN = new Set<string>(columnsOf("user").filter((name) => !NEVER_WRITTEN.has(name)));

/** What a field falls back to when an update clears it. */
const WHEN_CLEARED: Record<string, string | number> = {
  udid: "",
  userName: "",
  publicKey: "",
  enableMkt: 1,
  hideDS: 1,
  hideQuon: 1,
};

function givenColumns(record: Corvel): [string, unknown][] {
  return Object.entries(record).filter(([field]) => WRITTEN.has(field));
}

/** A field that the record lacks gets its column's default. */
export function valuesForInsert(userNumber: string, record: Corvel): Values<"user"> {
  return {
    ...Object.fromEntries(givenColumns(record).filter(([, value]) => value !== null)),
    userNumber,
    udid: device.info.uniqueId,
    appVersion: APP_VERSION,
    userName: record.userName ?? "",
    publicKey: record.publicKey ?? "",
    password: "",
    pinLength: record.pinLength || undefined,
    userLoginID: record.userLoginID || null,
    yb_schedule: record.yb_schedule ?? EYarvoBackupSchedule.daily,
  };
}

/** A field that the record lacks keeps its value, except the wrong-PIN counters and the decoy. */
export function valuesForUpdate(record: Corvel): Values<"user"> {
  const given = givenColumns(record).map(([field, value]) => [
    field,
    value ?? WHEN_CLEARED[field] ?? null,
  ]);
  return {
    ...Object.fromEntries(given),
    appVersion: APP_VERSION,
    wrongCount: record.wrongCount || 0,
    onScreenCount: record.onScreenCount || 0,
    isDecoyPinEnabled: record.isDecoyPinEnabled || 0,
  };
}

/** The column holds text. */
function scheduleOf(stored: string | null): EYarvoBackupSchedule | null {
  const code = Number(stored);
  return isMemberOf(EYarvoBackupSchedule, code) ? code : null;
}

/** The whole record: the row with its secrets filled in. */
export function userFrom(row: Row<"user">): Corvel {
  const { yb_network, yb_schedule, digitPin: _empty, ...columns } = row;
  const secrets = readSecrets(row.userNumber);
  const user: Corvel = {
    ...columns,
    ...secrets,
    password: secrets.password ?? "",
    pinDisabled: row.pinDisabled === 1,
    hideDS: row.hideDS === 1,
    hideQuon: row.hideQuon === 1,
    yb_network: isMemberOf(EYarvoBackupNetwork, yb_network) ? yb_network : null,
    yb_schedule: scheduleOf(yb_schedule),
  };
  normaliseYarvoBackupFields(user);
  return user;
}
