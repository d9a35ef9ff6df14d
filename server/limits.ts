import type { Reason } from "./refusal";
import { DAY, HOUR, MINUTE, SECOND } from "./time";

const GIGABYTE = 1024 ** 3;

export interface Limit {
  /** The default. The variable `YARVO_LIMIT_<NAME_IN_CAPITALS>` sets another. */
  most: number;
  /** Whose share it is. */
  per: "address" | "account" | "device" | "pair" | "group" | "socket" | "server";
  /** A rate starts afresh this long after its first use. Without it, the limit is on what is held. */
  within?: number;
  /** What the caller is told; "too_many_requests" unless it says otherwise. */
  refusal?: Reason;
}

/**
 * All that a caller can use up. A thousand phones behind one address, as in a school or a mobile network, stay below
 * each default: accounts, devices and what they make the server do have limits of their own.
 */
// biome-ignore format: one limit a line
export const LIMITS = {
  // Questions for numbers that nobody has. By address, every question about a login ID counts too.
  missedLookups: { most: 30, per: "account", within: HOUR },
  missedLookupsByAddress: { most: 2000, per: "address", within: HOUR },
  // Once the address has spent its share: whoever looks for numbers mustn't keep his neighbours out.
  missedLookupsAmongMany: { most: 2, per: "device", within: HOUR },
  // Of all who are there, in the same hour: new devices cost nothing, and numbers have only nine digits.
  missedLookupsByAllThere: { most: 10_000, per: "address" },
  // Only devices that don't hold the account spend these. Where an address has spent its share, each
  // device there has the smaller one: whoever guesses mustn't keep his neighbours out.
  wrongSecretsByDevice: { most: 20, per: "device", within: HOUR },
  wrongSecretsByAddress: { most: 30, per: "address", within: 6 * HOUR },
  wrongSecretsAmongMany: { most: 3, per: "device", within: HOUR },
  // Of all who are there, in the same six hours. Past this, nobody there signs in on a new phone, or replaces
  // a forgotten PIN.
  wrongSecretsByAllThere: { most: 3000, per: "address" },
  // What a caller without an account can cause.
  accountsByAddress: { most: 1500, per: "address", within: DAY, refusal: "too_many_accounts" },
  // Once that is spent: whoever makes hundreds mustn't shut his neighbours out for the rest of the day. These are given
  // out one by one, each drawn among the devices that have asked there.
  accountsOnceSpent: { most: 20, per: "address", within: HOUR, refusal: "too_many_accounts" },
  // That are held for whoever signs up, each for an hour. Past this, they are given out one by one, too.
  numbersByAddress: { most: 10_000, per: "address", within: HOUR },
  requestKbByAddress: { most: 64 * 1024, per: "address" },
  requestKbInAll: { most: 512 * 1024, per: "server" },
  // Past this, whoever has most waiting is told that the server is busy.
  hashesWaiting: { most: 200, per: "server" },
  // What a caller can make the server keep or send.
  fileBytes: { most: 2 * GIGABYTE, per: "account", refusal: "storage_full" },
  fileBytesInAll: { most: 50 * GIGABYTE, per: "server", refusal: "storage_full" },
  uploadedBytesByAddress: { most: 20 * GIGABYTE, per: "address", within: DAY, refusal: "too_many_uploads" },
  // Once the address has spent its share. An account that has uploaded more by then has nothing left.
  uploadedBytesAmongMany: {
    most: 64 * 1024 * 1024,
    per: "account",
    within: DAY,
    refusal: "too_many_uploads",
  },
  // By what is kept for an address, of each space that many share: for files, for backups, and for what waits of
  // strangers for one account.
  storedPercentByAddress: { most: 40, per: "address", refusal: "storage_full" },
  backupBytes: { most: 20 * GIGABYTE, per: "account", refusal: "storage_full" },
  backupBytesInAll: { most: 200 * GIGABYTE, per: "server", refusal: "storage_full" },
  // Each has a phone back up what is new there while somebody is still asked whether the account is to move.
  lastBackups: { most: 10, per: "account", within: 5 * MINUTE },
  contacts: { most: 5000, per: "account", refusal: "too_many_contacts" },
  links: { most: 200, per: "account", within: DAY },
  newLinkedDevices: { most: 50, per: "account", within: DAY },
  groups: { most: 100, per: "account", within: DAY },
  groupInvitations: { most: 2000, per: "account", within: DAY },
  // Each invitation rings on a phone whose owner may not know the sender.
  groupInvitationsToStranger: { most: 10, per: "pair", within: DAY },
  // Of one visitor, into one group. With its link he could ask and withdraw, or join and leave, and each time
  // all its admins, or all its members, hear of it.
  groupRequests: { most: 10, per: "pair", within: DAY },
  // Of one reader, to one author. He can say of the same file in a group that he has fetched it, as often as he likes.
  fileReports: { most: 2000, per: "pair", within: DAY },
  // All that somebody's list shows: he has joined them, is asked into them, or has yet to delete them.
  groupsListed: { most: 500, per: "account", refusal: "too_many_groups" },
  // Listed groups that the account has never joined. Strangers can fill only half of this.
  groupsUnanswered: { most: 100, per: "account" },
  // Those who have joined and those who are invited.
  groupMembers: { most: 256, per: "group", refusal: "group_full" },
  // Each costs the operator a question to an outside service.
  translations: { most: 500, per: "account", within: HOUR },
  // The log keeps each for 90 days.
  calls: { most: 500, per: "account", within: DAY },
  // Nobody's phone is to ring without a pause.
  callsInARow: { most: 20, per: "account", within: MINUTE },
  // The same, to one person: somebody may have many accounts. Once the address has spent its share, each there may still
  // call him now and then.
  callsInARowByAddress: { most: 20, per: "address", within: MINUTE },
  callsInARowAmongMany: { most: 2, per: "pair", within: MINUTE },
  // Of all together to whom he has never written: hundreds of accounts may have opened his public link. No network may use
  // up what is there for everybody.
  callsUnansweredByAddress: { most: 30, per: "address", within: MINUTE },
  callsUnanswered: { most: 90, per: "account", within: MINUTE },
  // What a phone tells the other one in its calls. Two that look for each other anew send a description every three seconds,
  // of some ten kilobytes.
  callSignalsKb: { most: 128, per: "account", within: 10 * SECOND },
  abuseReports: { most: 50, per: "account", within: DAY },
  abuseReportsByAddress: { most: 200, per: "address", within: DAY },
  mailsByAddress: { most: 200, per: "address", within: HOUR },
  mails: { most: 10, per: "account", within: HOUR },
  // Still mailed once the limits above are spent, so that a stranger who asks for many codes can't
  // keep the owner from the one that he needs.
  mailsAmongMany: { most: 2, per: "pair", within: HOUR },
  reports: { most: 30, per: "account", within: MINUTE },
  reportsByAddress: { most: 30, per: "address", within: MINUTE },

  // Past this, an idle connection is cut. This is more than all sockets and requests in memory together.
  connectionsByAddress: { most: 7000, per: "address" },
  sockets: { most: 16, per: "account" },
  // Half as many again may be on their way in.
  socketsByAddress: { most: 2500, per: "address" },
  // Each takes some 45 kB of the memory, be it idle. Past this, the networks that have most lose some.
  socketsInAll: { most: 16_000, per: "server" },
  // Each costs the processor a millisecond. Past this, they wait.
  socketOpeningsByAddress: { most: 500, per: "address", within: SECOND },
  // With those that are open. No app waits as long as so many take.
  socketsWantedByAddress: { most: 4750, per: "address" },
  // An account's socket events beyond these wait. socket/turns/lanes.ts says how they are counted.
  events: { most: 3000, per: "account", within: 10 * SECOND },
  // The same, of the processor.
  workMs: { most: 2000, per: "account", within: 10 * SECOND },
  // Pongs, acknowledgements and tests of the line, which wait for no turn. Past this, lines that send many are cut.
  signalsByAddress: { most: 20_000, per: "address", within: SECOND },
  // What lies in the memory for lines: what they don't take, and what they have brought and isn't served yet, be it half an
  // event. From half of this on, those that are behind get nothing live, and past it the fullest are cut.
  unsentKb: { most: 16 * 1024, per: "account" },
  unsentKbByAddress: { most: 64 * 1024, per: "address" },
  // The same, of all. Past this, the networks that have most are cut first.
  unsentKbInAll: { most: 384 * 1024, per: "server" },
  // The largest message of each kind; socket/post/space.ts says which type is of which.
  signalKb: { most: 4, per: "socket", refusal: "message_too_large" },
  noticeKb: { most: 32, per: "socket", refusal: "message_too_large" },
  // Nothing else reaches a phone while a large one arrives. The longest text is some 45 kB.
  textKb: { most: 96, per: "socket", refusal: "message_too_large" },
  listKb: { most: 192, per: "socket", refusal: "message_too_large" },
  ownNoticeKb: { most: 512, per: "socket", refusal: "message_too_large" },
  // Of one post, what all members of its group are sent together. Everybody waits while it is sealed for each of them.
  // The longest text fits into a full group.
  postKbToAll: { most: 24 * 1024, per: "socket", refusal: "message_too_large" },
  // Whatever reaches somebody, kept or not. A public link makes anybody his friend, and much of it nobody sees.
  kbToFriend: { most: 512 * 1024, per: "pair", within: DAY },
  // The same, where he has never answered.
  kbToStranger: { most: 1024, per: "pair", within: DAY },
  // Whoever tells thousands has too many pairs for each to be remembered.
  kbToStrangers: { most: 320 * 1024, per: "account", within: DAY },
  // To one person, in groups too. A phone takes one thing after the other: behind a flood, his friends' words would wait for
  // minutes. Whoever has sent least there goes first (socket/post/pace.ts).
  kbAtOnceByAddress: { most: 512, per: "address", within: 10 * SECOND },
  // What waits to be fetched, the copies for all devices together. With its names and calls, one account can fill
  // some 250 MB of the database: twenty make 5 GB, and a thousand honest ones far less.
  waitingKbFromFriend: { most: 64 * 1024, per: "pair" },
  waitingKbFromStranger: { most: 4 * 1024, per: "pair" },
  waitingKbFromBlocked: { most: 8, per: "pair" },
  waitingKbFromAllStrangers: { most: 32 * 1024, per: "account" },
  // On all devices. The nearer it is, the less may wait of each sender. Past this, only those may add to it to whom the
  // account has written, a quarter at most, and those from whom next to nothing waits.
  waitingItems: { most: 100_000, per: "account" },
  waitingKbFromAccount: { most: 64 * 1024, per: "account" },
  // Each post once, and a little for each device that awaits it.
  waitingKbInGroups: { most: 128 * 1024, per: "account" },
  // Of each of these, the name is kept for a month. A group's changes count as posts, since all its people hear of them.
  takenBack: { most: 20_000, per: "account", within: DAY },
  groupPosts: { most: 5000, per: "account", within: DAY },
  storedKbByAddress: { most: 4 * 1024 * 1024, per: "address", within: DAY },
  // Once the address has spent its share. Of whom less than this waits, he goes on writing, and anybody else may add this
  // much: nobody there is silenced, and a thousand accounts fill no disk.
  storedKbAmongMany: { most: 2 * 1024, per: "account", within: DAY },
  // The same, of the last of the disk, which is for those who read. Nobody may add words to that, but all else: what is taken
  // back, above all.
  lastKbByAddress: { most: 8 * 1024, per: "address", within: DAY },
  lastKbAmongMany: { most: 32, per: "account", within: DAY },
} as const satisfies Record<string, Limit>;

export type LimitName = keyof typeof LIMITS;

/** Of earlier releases. Whoever still sets one is told of it, and his server starts all the same. */
export const FORMER_LIMITS = [
  "deviceTokensByAddress",
  "eventsByAddress",
  "greetingMs",
  "hashesWaitingByAddress",
  "kbAtOnceAmongMany",
  "kbAtOnceUnanswered",
  "linkingSocketsByAddress",
  "linksByAddress",
  "loginIdChecks",
  "pinsByProof",
  "previewsKb",
  "workMsByAddress",
];

export type RateName = {
  [Name in LimitName]: (typeof LIMITS)[Name] extends { within: number } ? Name : never;
}[LimitName];

export const variableOf = (name: string) =>
  `YARVO_LIMIT_${name.replace(/[A-Z]/g, "_$&").toUpperCase()}`;
