/*
 * Builds the definitions of the tables about accounts: their profiles and settings, remembered
 * logins, lockouts, devices and daily limits. The columns for settings are derived from `FOLLOWED`
 * and spread into `user`, so a setting that is added there gets its column here without further
 * work. `defineTable` hands each definition back unchanged and has the compiler check that the
 * owner is one of the columns. What an erasure takes differs by table: lockouts and remembered
 * logins outlast it, so that neither a wrong guess nor the last trace of an account goes too
 * early.
 */
import type { StoredFields } from "@/core/corvel/record";
import { eachOf, FOLLOWED } from "@/wire/settingViews";
import { ALL_ROWS, type ColumnsFor, defineTable, STAYS } from "../table";

/** How often in a row somebody has guessed one kind of an account's secrets, and the lockout that it earned. */
const wrongGuesses = defineTable({
  owner: "userNumber",
  // Or removing the account would be a way around a lockout.
  erased: STAYS,
  // Whoever has typed his PIN waits until it is counted.
  changesNoChat: true,
  columns: {
    limitId: "INTEGER PRIMARY KEY AUTOINCREMENT",
    userNumber: "TEXT NOT NULL UNIQUE",
    totalDuration: "INTEGER",
    wrongCount: "INTEGER DEFAULT 1",
    startTime: "INTEGER",
    guessedAt: "INTEGER",
    hidden: "INTEGER DEFAULT 0",
    hiddenSince: "INTEGER",
  },
});

/** Until the server has answered, a setting is what it is for whoever never chose. */
const settingColumns = eachOf(FOLLOWED, {
  // A setting without a known initial value gets no default, so a row inserted without it holds
  // NULL, which can be told from a chosen "off". Otherwise true becomes `INTEGER DEFAULT 1` and
  // false `INTEGER DEFAULT 0`. `as const` keeps the template's literal type, from which
  // `ColumnValue` tells a number from a string.
  flag: (initial) =>
    initial === undefined ? "INTEGER" : (`INTEGER DEFAULT ${Number(initial)}` as const),
  // An empty initial text counts as none and leaves the column NULL. Any other goes between single
  // quotes as it stands, so it must not contain one: abc gives `TEXT DEFAULT 'abc'`.
  text: (initial) => (initial ? (`TEXT DEFAULT '${initial}'` as const) : "TEXT"),
  // Here the initial value is required, and it isn't tested for truth, so a count of 0 still
  // yields `INTEGER DEFAULT 0` and not a bare column.
  count: (initial: number) => `INTEGER DEFAULT ${initial}` as const,
  // Takes no initial value: the column is NULL until something is written, and whoever reads it
  // has to allow for that.
  permission: () => "TEXT" as const,
});

/**
 * In `user` the columns written out come after the spread settings, so where both have a name, the
 * written definition wins; moving the spread down would bring the derived default back. Both
 * lockout tables share one definition but count apart, and a row inserted without `wrongCount`
 * starts at 1, not 0. In `userDevices`, SQLite takes NULLs in a unique index as distinct, so two
 * rows of an account without a `deviceUdid` don't clash.
 */
export const accountTables = {
  user: defineTable({
    owner: "userNumber",
    erased: { account: ALL_ROWS },
    columns: {
      user_id: "INTEGER PRIMARY KEY AUTOINCREMENT",
      ...settingColumns,
      // Earlier releases made these with another default, or with none.
      userName: "TEXT NOT NULL",
      isReversePinEnabled: "INTEGER",
      isPsdChange: "INTEGER",
      hideNameInPush: "INTEGER DEFAULT 0",
      userNumber: "TEXT NOT NULL",
      udid: "TEXT NOT NULL",
      appVersion: "TEXT",
      recoveryEmail: "TEXT",
      pin: "TEXT",
      password: "TEXT NOT NULL",
      publicKey: "TEXT NOT NULL",
      osVersion: "TEXT",
      deviceToken: "TEXT",
      deviceChannel: "TEXT",
      deviceModel: "TEXT",
      buildVersion: "TEXT",
      badge: "INTEGER",
      isLoggedIn: "INTEGER",
      isReadReceiptOn: "INTEGER",
      digitPin: "TEXT",
      privateKey: "TEXT",
      isBlocked: "INTEGER",
      registrationDate: "TEXT",
      lastUpdate: "TEXT",
      isBiometricEnabled: "INTEGER",
      authToken: "TEXT",
      lastIPAdress: "TEXT",
      isPhoneVerified: "INTEGER",
      currentStatus: "TEXT",
      deviceOS: "TEXT",
      x_access_token: "TEXT",
      ImageData: "TEXT",
      email: "TEXT",
      is2FAVerified: "INTEGER",
      thumbLocalUrl: "TEXT",
      wrongCount: "INTEGER DEFAULT 0",
      onScreenCount: "INTEGER DEFAULT 0",
      reverseTypedAt: "INTEGER",
      newerPin: "TEXT",
      pinDisabled: "INTEGER DEFAULT 0",
      pinDisabledTime: "TEXT",
      isFaceIDEnabled: "INTEGER DEFAULT 0",
      authTokenRefreshDate: "TEXT",
      x_access_tokenRefreshDate: "TEXT",
      messageNotificationSound: "TEXT DEFAULT 'Note'",
      qrLink: "TEXT",
      qrLinkCreationTime: "TEXT",
      channelAuthToken: "TEXT",
      callingMedium: "TEXT DEFAULT 'old'",
      unAuthToken: "TEXT",
      unAuthTokenRefreshDate: "TEXT",
      purgeMessage: "TEXT",
      pinLength: "INTEGER DEFAULT 4",
      syncFriends: "INTEGER DEFAULT 0",
      yb_vemmoEnabled: "INTEGER DEFAULT 0",
      changedPinBy: "TEXT",
      changedPinDT: "TEXT",
      yb_isEnabled: "INTEGER DEFAULT 0",
      yb_isEnabledDate: "TEXT",
      yb_includeMedia: "INTEGER DEFAULT 0",
      yb_network: "TEXT",
      yb_lastCreated: "TEXT",
      yb_dateAdded: "TEXT",
      yb_lastModified: "TEXT",
      yb_schedule: "TEXT",
      yb_hasRecovery: "INTEGER DEFAULT 0",
    } satisfies ColumnsFor<StoredFields, "user_id" | "channelAuthToken" | "purgeMessage">,
    indexes: { byNumber: { on: "userNumber", unique: true } },
  }),

  currentUser: defineTable({
    erased: STAYS,
    columns: {
      currentUser: "TEXT",
    },
  }),

  rememberAccounts: defineTable({
    owner: "userNumber",
    // `deleteRememberAccount` removes this row, as the last of an account.
    erased: STAYS,
    columns: {
      user_id: "INTEGER PRIMARY KEY AUTOINCREMENT",
      userNumber: "TEXT NOT NULL UNIQUE",
      userName: "TEXT NOT NULL",
      password: "TEXT NOT NULL",
      imageUrl: "TEXT",
      lastUpdate: "INTEGER",
      dateAdded: "INTEGER",
      thumbLocalUrl: "TEXT",
      isCountSeen: "INTEGER DEFAULT 0",
      unreadCount: "INTEGER DEFAULT 0",
      isRemembered: "INTEGER DEFAULT 0",
    },
  }),

  /** For wrong PINs. */
  lockedAccounts: wrongGuesses,
  lockedPasswords: wrongGuesses,

  userDevices: defineTable({
    owner: "deviceFor",
    erased: { account: ALL_ROWS },
    columns: {
      id: "INTEGER PRIMARY KEY AUTOINCREMENT",
      deviceName: "TEXT",
      deviceModal: "TEXT",
      deviceUdid: "TEXT",
      deviceToken: "TEXT",
      deviceChannel: "TEXT",
      deviceFor: "TEXT",
      osVersion: "TEXT",
      loginTime: "TEXT",
      publicKey: "TEXT",
      isPrimary: "INTEGER DEFAULT 0",
      dateAdded: "TEXT",
      dateUpdated: "TEXT",
      sharedSecretKey: "TEXT",
    },
    indexes: { byUdid: { on: "deviceFor, deviceUdid", unique: true } },
  }),

  dailyLimits: defineTable({
    owner: "userNumber",
    erased: { people: ALL_ROWS },
    columns: {
      limitId: "INTEGER PRIMARY KEY AUTOINCREMENT",
      userNumber: "TEXT NOT NULL",
      limitType: "TEXT",
      maxLimit: "INTEGER",
      currentLimit: "INTEGER",
      date: "TEXT",
    },
  }),
};
