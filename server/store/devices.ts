import { z } from "zod";
import { PINLENGTH } from "@/wire/enums";
import { DAY, HOUR } from "../time";
import { deviceBoxes, EMPTIED } from "./boxes";
import { type Database, flagColumn, jsonColumn } from "./database";
import { type Patch, patched } from "./patch";

const BROKEN_LINK_MEMORY = DAY;

const text = z.string().default("");

const detailsSchema = z.object({
  deviceName: text,
  deviceModel: text,
  deviceChannel: text,
  osVersion: text,
  appVersion: text,
  buildVersion: text,
  devicePublicKey: text,
});

/** A PIN that replaces a forgotten one, and what the account's settings are to say with it. */
const newPinSchema = z.object({
  /** The proof that has won it. */
  provenBy: z.enum(["password", "phrase", "questions"]).optional(),
  hashes: z.object({
    pin: z.string(),
    reversedPin: z.string(),
    password: z.string().optional(),
  }),
  profile: z.object({
    pinStatus: z.enum(PINLENGTH),
    changedPinDT: z.string(),
    changedPinBy: z.string(),
  }),
});
export type NewPin = z.infer<typeof newPinSchema>;

/**
 * What a device has asked for while it owes the mailed code. `toErase` names another device. All that was on that was
 * stored at `storedAt`, which is 0 where its owner gave up the rest.
 */
const deferredSchema = z.object({
  publicKey: text,
  toErase: text,
  storedAt: z.number().default(0),
  newPin: newPinSchema.nullable().default(null),
  /** The code is owed for such a PIN alone, which may have been voided since. */
  isCodeForPin: z.boolean().default(false),
});

const deviceRow = z.object({
  account: z.string(),
  udid: z.string(),
  /**
   * `primary` holds the account and `linked` shares it. `candidate` has passed the PIN and takes
   * over once it has shown the password and the mailed code, where the account has them.
   * `replaced` has lost the account and doesn't know yet.
   */
  role: z.enum(["primary", "linked", "candidate", "replaced"]),
  signedIn: flagColumn,
  connected: flagColumn,
  secondStepPending: flagColumn,
  /** The PIN was changed on another device, and this one hasn't shown the new one since. */
  owesNewPin: flagColumn,
  /**
   * The same, but for those that a migration had told once more, though most of them know the PIN. Pushes name nobody
   * there.
   */
  namesNobody: flagColumn,
  /** The hash of the PIN by which it still goes, read backwards. Empty if that is the present one, or isn't known. */
  formerReversedPin: z.string(),
  /** Whether a proof has replaced the PIN while this device still went by an earlier one, which that person may not know. */
  replacedByProof: flagColumn,
  /** Whether a replaced device is to erase its data. */
  clearData: flagColumn,
  /** Null until it has connected, or has said what becomes of the data on the device before it. */
  lastSeen: z.number().nullable(),
  /** When the account's chats were last in use there, for the PIN. Connecting doesn't count. */
  usedAt: z.number(),
  /** When a linked device was registered that hasn't signed in yet. */
  linkingSince: z.number().nullable(),
  details: jsonColumn(detailsSchema),
  deferred: jsonColumn(deferredSchema),
});

export type Device = z.infer<typeof deviceRow>;
/** Names a device of one account. Whoever else uses it has it under a row of his own. */
export type DeviceRef = Pick<Device, "account" | "udid">;

export const holdsAccount = (device: Device | null) =>
  device?.role === "primary" || device?.role === "linked";

/** A linked device that has signed in since it was registered. */
export const isLinked = (device: Device | null) =>
  device?.role === "linked" && device.linkingSince === null;

/** False while it owes the mailed code. */
export const mayUseAccount = (device: Device | null) =>
  holdsAccount(device) && !device?.secondStepPending;

export function deviceStore(db: Database) {
  const { boxOf, swapBoxes, shareBox, shareClaims, emptyBox, emptyNext } = deviceBoxes(db);

  // No socket outlives the process.
  db.run("UPDATE devices SET connected = 0 WHERE connected");

  const stored = db.remember(["devices"], (account: string): readonly Device[] =>
    db.all(
      deviceRow,
      `SELECT * FROM devices WHERE account = ? AND role <> '${EMPTIED}' ORDER BY rowid`,
      account,
    ),
  );

  /**
   * Who has come or gone since it was last written down, by account. Each write waits for the disk, and after
   * a restart thousands come at once. A killed server forgets a second of it, and has seen everybody off anyway.
   */
  const unsaved = new Map<string, Map<string, Pick<Device, "connected" | "lastSeen">>>();

  function all(account: string): readonly Device[] {
    const news = unsaved.get(account);
    const devices = stored(account);
    return news ? devices.map((device) => ({ ...device, ...news.get(device.udid) })) : devices;
  }

  /**
   * For whoever looks at these columns in the database itself. What was written is let go only when it is found
   * there the next time, since this commit may still fail.
   */
  function savePresence(mostAccounts = Number.POSITIVE_INFINITY): void {
    if (unsaved.size > 0) db.transaction(() => writePresence(mostAccounts));
  }

  function writePresence(mostAccounts: number): void {
    let count = 0;
    for (const [account, devices] of unsaved) {
      if (count++ >= mostAccounts) return;
      const rows = stored(account);
      for (const [udid, { connected, lastSeen }] of devices) {
        const row = rows.find((device) => device.udid === udid);
        if (!row || (row.connected === connected && row.lastSeen === lastSeen))
          devices.delete(udid);
        else {
          db.run(
            "UPDATE devices SET connected = ?, lastSeen = ? WHERE account = ? AND udid = ?",
            ...[connected, lastSeen, account, udid],
          );
        }
      }
      if (devices.size === 0) unsaved.delete(account);
    }
  }

  const find = ({ account, udid }: DeviceRef) =>
    all(account).find((device) => device.udid === udid) ?? null;

  const blockOf = db.remember(["blockedDevices"], (udid: string) =>
    db.get(z.object({}), "SELECT 1 FROM blockedDevices WHERE udid = ?", udid),
  );

  function set<Value extends string | number | boolean | null = boolean>(column: keyof Device) {
    const sql = `UPDATE devices SET ${column} = ? WHERE account = ? AND udid = ?`;
    return ({ account, udid }: DeviceRef, value: Value): void => {
      db.run(sql, value, account, udid);
    };
  }

  function change<Column extends "details" | "deferred">(column: Column) {
    const write = set<string>(column);
    return (named: DeviceRef, patch: Patch<Device[Column]>): void => {
      const device = find(named);
      if (device) write(device, JSON.stringify(patched(device[column], patch)));
    };
  }

  const setLinkingSince = set<number | null>("linkingSince");

  /** What it was told, and what it has asked for while it owed a mailed code, is void in another role. */
  function setRole({ account, udid }: DeviceRef, role: Device["role"]): void {
    db.run(
      `INSERT INTO devices (account, udid, role) VALUES (?, ?, ?)
       ON CONFLICT DO UPDATE SET role = excluded.role, clearData = 0, deferred = '{}'`,
      account,
      udid,
      role,
    );
  }

  return {
    find,
    all,
    setRole,
    setSignedIn: set("signedIn"),
    setSecondStepPending: set("secondStepPending"),
    setClearData: set("clearData"),
    setOwesNewPin({ account, udid }: DeviceRef, owes: boolean): void {
      db.run(
        `UPDATE devices SET owesNewPin = ?1, namesNobody = ?1, formerReversedPin = '', replacedByProof = 0
         WHERE account = ?2 AND udid = ?3`,
        ...[owes, account, udid],
      );
    },
    savePresence,
    shareBox,
    emptyBox,
    emptyNext,

    describe: change("details"),
    defer: change("deferred"),

    primaryOf: (account: string) => all(account).find(({ role }) => role === "primary") ?? null,

    /** All that is kept for the device goes along. */
    rename({ account, udid }: DeviceRef, id: string): void {
      db.run("UPDATE devices SET udid = ? WHERE account = ? AND udid = ?", id, account, udid);
    },

    /** Signed out or not, all but the one on which the PIN was changed. `reversedPin` is the hash of the one until now. */
    oweNewPin({ account, udid }: DeviceRef, reversedPin = "", isByProof = false): void {
      db.run(
        `UPDATE devices SET owesNewPin = udid <> ?1, namesNobody = udid <> ?1,
           formerReversedPin = CASE WHEN udid = ?1 THEN '' WHEN owesNewPin THEN formerReversedPin ELSE ?3 END,
           replacedByProof = udid <> ?1 AND (?4 OR (owesNewPin AND replacedByProof))
         WHERE account = ?2`,
        ...[udid, account, reversedPin, isByProof],
      );
    },

    /**
     * From now on messages are kept for it. It counts as linked once it has signed in, and gets the PIN that `by`, the
     * phone, goes by. One that was linked already stays so if this link breaks off, and goes by its own PIN until then.
     */
    beginLink(device: DeviceRef, by: DeviceRef): void {
      const isNew = !isLinked(find(device));
      const {
        owesNewPin = false,
        namesNobody = false,
        formerReversedPin = "",
        replacedByProof = false,
      } = find(by) ?? {};
      setRole(device, "linked");
      if (isNew || owesNewPin) {
        set("owesNewPin")(device, owesNewPin);
        set("namesNobody")(device, namesNobody);
        set<string>("formerReversedPin")(device, formerReversedPin);
        set("replacedByProof")(device, replacedByProof);
      }
      if (isNew) setLinkingSince(device, Date.now());
    },

    finishLink: (device: DeviceRef): void => setLinkingSince(device, null),

    /** Devices whose link was begun before `time` and never finished. */
    halfLinked: (time: number) =>
      db.all(deviceRow, "SELECT * FROM devices WHERE role = 'linked' AND linkingSince < ?", time),

    /** Devices whose link broke off before they had signed in. */
    forgetOld(): void {
      db.run(
        "DELETE FROM devices WHERE role = 'replaced' AND NOT signedIn AND linkingSince < ?",
        Date.now() - BROKEN_LINK_MEMORY,
      );
    },

    linkedTo: (account: string) => all(account).filter(({ role }) => role === "linked"),

    /** The devices that messages are kept for, signed in or not. */
    holding: (account: string) => all(account).filter(holdsAccount),

    /** Every other device loses the account; what waited for the last primary one moves along. */
    makePrimary(device: DeviceRef): void {
      const { account, udid } = device;
      db.transaction(() => {
        const others = all(account).filter((other) => other.udid !== udid);
        const former = others.find(({ role }) => role === "primary");
        setRole(device, "candidate");
        if (former) {
          swapBoxes(device, former);
          db.run(
            "UPDATE inbox SET isHandedOver = 0 WHERE inboxId = ? AND isHandedOver",
            boxOf(device) ?? 0,
          );
          shareClaims(former, device);
        }
        for (const other of others) emptyBox(other);
        db.run(
          "DELETE FROM devices WHERE account = ? AND udid <> ? AND role = 'candidate'",
          account,
          udid,
        );
        // What they have asked for while they owed a mailed code is void, and a new PIN would go on counting there.
        // A linked device keeps nothing, whoever is signed in there when it next asks.
        db.run(
          `UPDATE devices SET clearData = clearData OR role = 'linked', role = 'replaced', deferred = '{}'
           WHERE account = ? AND udid <> ? AND role <> ?`,
          ...[account, udid, EMPTIED],
        );
        setRole(device, "primary");
      });
    },

    setConnected({ account, udid }: DeviceRef, connected: boolean): void {
      const devices = unsaved.get(account) ?? new Map();
      unsaved.set(account, devices.set(udid, { connected, lastSeen: Date.now() }));
    },

    setLastSeen(device: DeviceRef, lastSeen: number): void {
      savePresence();
      unsaved.get(device.account)?.delete(device.udid);
      set<number>("lastSeen")(device, lastSeen);
    },

    /** Devices tell all the time, and it is days that count. */
    noteUse(device: DeviceRef): void {
      const { usedAt = 0 } = find(device) ?? {};
      if (usedAt < Date.now() - HOUR) set<number>("usedAt")(device, Date.now());
    },

    isConnected: (account: string) =>
      all(account).some((device) => holdsAccount(device) && device.connected),

    remove({ account, udid }: DeviceRef): void {
      emptyBox({ account, udid });
      unsaved.get(account)?.delete(udid);
      db.run("DELETE FROM devices WHERE account = ? AND udid = ?", account, udid);
    },

    isBlocked: (udid: string) => blockOf(udid) !== null,

    block(udid: string): void {
      db.run("REPLACE INTO blockedDevices VALUES (?)", udid);
    },
  };
}
