/** What the server sends to a phone that has just connected. */
import { hash } from "node:crypto";
import { createChatID } from "@/wire/chatId";
import { EScoketEvents, ESocketChatConfigEvents, EUPDATEUSERINFO } from "@/wire/enums";
import { listFrom, recordFrom } from "@/wire/json";
import { NAMES_WILL_DO } from "@/wire/socket/auth";
import { nameOfChat } from "@/wire/socket/init";
import { inStretches, mapped, type Steps } from "../../steps";
import type { ListedChat, TakenBack } from "../../store/conversations";
import { newPinFor } from "../../views/account";
import { conversationRecord } from "../../views/conversation";
import { repeatErasures } from "../groups/erasing";
import { groupFor, groupPostsFor } from "../groups/greeting";
import type { Hub } from "../hub";
import { sendChatByChat } from "../line/chatByChat";
import type { Connection } from "../line/connections";
import { wipedUpTo } from "../messages/erasure";
import { createdsIn } from "../messages/messages";
import { inForce } from "../messages/moments";
import { hasAnsweredIn } from "../post/gate";
import { messagesFor, sendWaiting } from "./backlog";
import { configurationDigest, configurationFor } from "./configuration";
import { FRIENDS_PER_PAGE, friendRecords } from "./friendLists";

/**
 * The phone names hundreds of digests in its handshake, so they are short. Even so, a change is
 * missed once in billions of years.
 */
const DIGEST_LENGTH = 8;
const ENTRIES_AT_ONCE = 100;
/**
 * Of the chats in which their owner has never written, the newest few are described. All others are only named, as
 * strangers can open thousands.
 */
const UNANSWERED_DESCRIBED = 5;
/** On a slow line, `INIT` would come too late behind more. */
const MOST_AHEAD = 1000;
/**
 * In bytes, of what those have erased whom the account has never answered. As a rule, that is all of it. More is told behind
 * the messages.
 */
const STRANGERS_AHEAD = 4 * 1024;

/** The form of `INIT` and of the conversation check, in which maps and lists are JSON text. */
export function flatConversation(conversation: ListedChat, viewer: string) {
  const record = conversationRecord(conversation, viewer);
  const { chatContainIDs, users, isFriends, isDeleted, isSpam } = record;
  return {
    ...record,
    chatContainIDs: JSON.stringify(chatContainIDs),
    users: JSON.stringify(users),
    isFriends: JSON.stringify(isFriends),
    isDeleted: JSON.stringify(isDeleted),
    isSpam: JSON.stringify(isSpam),
  };
}

interface Described {
  json: string;
  digest: string;
}

/** When something was last written there is no news: a phone orders the chats that it has by itself. */
function described({
  updated,
  lastUpdate,
  ...lasting
}: {
  updated?: number;
  lastUpdate?: unknown;
}): Described {
  const json = JSON.stringify(lasting);
  const digest = hash("sha256", json, "base64url").slice(0, DIGEST_LENGTH);
  return {
    json: `${json.slice(0, -1)},${JSON.stringify({ updated, lastUpdate }).slice(1)}`,
    digest,
  };
}

/** The digest stands alone where the phone holds the rest from an earlier connection. */
function entryFor({ heldEntries, isFreshSignIn }: Connection, { json, digest }: Described): string {
  // A phone that has just signed in is given the groups' keys too, and those are not to be held.
  if (!heldEntries || isFreshSignIn) return json;
  return heldEntries.has(digest)
    ? JSON.stringify({ digest })
    : `${json.slice(0, -1)},"digest":"${digest}"}`;
}

/** Thousands of entries are megabytes, so they are sealed a few at a time. */
function* sendInit(
  hub: Hub,
  connection: Connection,
  lists: { conversations: string[]; groups: string[]; absences?: string[] },
  named?: string,
): Steps {
  const payload = connection.codec.wrapPieces();
  payload.add('{"data":{');
  for (const [name, entries] of Object.entries(lists)) {
    payload.add(`"${name}":[`);
    const pieces = Array.from({ length: Math.ceil(entries.length / ENTRIES_AT_ONCE) }, (_, at) =>
      entries.slice(at * ENTRIES_AT_ONCE, (at + 1) * ENTRIES_AT_ONCE).join(),
    );
    yield* inStretches(pieces.entries(), ([at, piece]) =>
      payload.add(at === 0 ? piece : `,${piece}`),
    );
    payload.add("],");
  }
  // Not today's digest: a phone that is greeted again, or past midnight, was given yesterday's configuration.
  const { heldConfiguration: configuration } = connection;
  const { changedPinDT } = hub.store.accounts.get(connection.account).profile;
  // For earlier phones, which ask for the rest.
  const pinChangedAt = Date.parse(changedPinDT) || undefined;
  const newPin = newPinFor(hub.store, connection);
  const rest = { timestamp: Date.now(), configuration, pinChangedAt, newPin, named };
  payload.add(`${JSON.stringify(rest).slice(1)}}`);
  hub.post.sendWrapped(connection, EScoketEvents.INIT, payload.end());
}

/** A phone that has been here since its app started still holds it, unless it has changed. */
export function sendConfiguration(hub: Hub, connection: Connection): void {
  const { isFreshSignIn, heldConfiguration, account } = connection;
  const digest = configurationDigest(hub);
  if (!isFreshSignIn && heldConfiguration === digest) return;
  for (const [event, payload] of Object.entries(configurationFor(hub, account))) {
    hub.post.send(connection, event, payload);
  }
  connection.heldConfiguration = digest;
}

/** Signing in and taking leave both wait for `INIT`, though neither is shown any chat. */
export function sendEmptyState(hub: Hub, connection: Connection): void {
  sendInit(hub, connection, { conversations: [], groups: [] }).next();
}

function sendTakenBack(
  { post }: Hub,
  connection: Connection,
  { chatId, takenBackBy, ids }: TakenBack,
): void {
  const type = ESocketChatConfigEvents.DELETE_MESSAGE_ARRAY;
  const event = { type, from: takenBackBy, to: connection.account, conversationId: chatId, ids };
  post.send(connection, EScoketEvents.chatConfig, event);
}

/**
 * With `INIT`, the phone opens the chats that it shows only online. What it has of those that were taken back
 * meanwhile has to be gone by then, though the word of that waits among the messages.
 */
function sendTakenBackMeanwhile(hub: Hub, connection: Connection, upTo: number): void {
  const { inbox } = hub.store;
  let left = MOST_AHEAD;
  for (const item of inbox.takenBackFor(connection, upTo, STRANGERS_AHEAD)) {
    const { conversationId: chatId, sender: takenBackBy, body } = item;
    const named = createdsIn(listFrom(recordFrom(body).content).slice(0, left));
    left -= named.length;
    const ids = inbox.notWaiting(connection, chatId, named);
    if (ids.length > 0) sendTakenBack(hub, connection, { chatId, takenBackBy, ids });
  }
}

/**
 * An earlier phone that the account comes back to still has what has been erased since. Says whether all of that was told:
 * strangers may have erased thousands of chats.
 */
function* sendPastErasures(
  hub: Hub,
  connection: Connection,
  mostOfStrangers = Number.POSITIVE_INFINITY,
): Steps<boolean> {
  const { store, post } = hub;
  const { account } = connection;
  let space = mostOfStrangers;
  function hasSpace(chatId: string, word: object): boolean {
    if (hasAnsweredIn(store, chatId, account)) return true;
    if (space >= 0) space -= JSON.stringify(word).length;
    return space >= 0;
  }
  const wiped = wipedUpTo(hub, account);
  const notes = { chatId: createChatID(account, account), upTo: wiped };
  const pairs = store.conversations.erasedFor(account).map(({ chatId, keptOutUpTo }) => {
    return { chatId, upTo: inForce(keptOutUpTo) };
  });
  const groups = yield* mapped(store.groups.idsOf(account), (chatId) => {
    // Not the group's own state: whoever had left before it was closed keeps its messages.
    const own = store.groups.member(chatId, account);
    const isGone = own?.standing === "deleted";
    return { chatId, upTo: isGone ? Date.now() : Math.max(wiped, own?.forgottenAt ?? 0) };
  });
  yield* inStretches([notes, ...pairs, ...groups], ({ chatId, upTo }) => {
    const erasure = { type: "deleteForEveryOne", conversation: { chatId }, upTo };
    if (upTo > 0 && hasSpace(chatId, erasure)) {
      post.send(connection, EScoketEvents.UPDATE_USER_SETTING, erasure);
    }
  });
  yield* inStretches(store.conversations.takenBackFor(account), (takenBack) => {
    if (hasSpace(takenBack.chatId, takenBack)) sendTakenBack(hub, connection, takenBack);
  });
  return space >= 0;
}

/**
 * For a phone whose data was put back to before a reverse PIN, even if that was entered there. Any other knows of it.
 * An earlier release doesn't know this word, and hears of the wipe by chat when it signs in.
 */
function repeatWipe(hub: Hub, connection: Connection): void {
  const { accounts } = hub.store;
  const { account } = connection;
  const upTo = wipedUpTo(hub, account);
  if (upTo > 0) {
    hub.post.send(connection, EScoketEvents.UPDATE_USER_SETTING, { type: "formerWipe", upTo });
  } else if (accounts.get(account).profile.wipedUpTo > 0) {
    // Stamped by a clock that ran ahead. The phones forget it too, and once its time had come, it would take newer chats.
    accounts.update(account, { wipedUpTo: 0 });
  }
}

function* sendChats(hub: Hub, connection: Connection): Steps {
  const { store, post } = hub;
  const { account, heldEntries } = connection;
  const takesNames = heldEntries?.has(NAMES_WILL_DO) ?? false;
  const conversations: string[] = [];
  const unanswered: { partner: string; entry: Described }[] = [];
  const requests: object[] = [];
  yield* inStretches(store.conversations.listOf(account, !takesNames), (chats) => {
    for (const chat of chats) {
      const { partner, hasWritten } = chat;
      const isRequest = chat.members.some((member) => member.account === account && member.isSpam);
      if (isRequest && !takesNames) requests.push(conversationRecord(chat, account));
      else {
        const entry = described(flatConversation(chat, account));
        if (takesNames && partner && !hasWritten) unanswered.push({ partner, entry });
        else conversations.push(entryFor(connection, entry));
      }
    }
  });
  for (const { entry } of unanswered.splice(-UNANSWERED_DESCRIBED)) {
    conversations.push(entryFor(connection, entry));
  }
  // The phone asks in this order, and a friend may just have written his first words.
  const newestFirst = unanswered.reverse();
  const names = newestFirst.map(({ partner, entry }) => nameOfChat(partner, entry.digest));
  const groups = yield* mapped(store.groups.idsOf(account), (id) =>
    groupFor(hub, connection, id).map((group) => entryFor(connection, described(group))),
  );
  const absences = store.absences.all().map((absence) => JSON.stringify(absence));
  const lists = { conversations, groups: groups.flat(), absences };
  yield* sendInit(hub, connection, lists, takesNames ? names.join() : undefined);
  if (!takesNames) post.send(connection, EScoketEvents.USER_SPAM_CONVERSATIONS, requests);
}

/** The account's chats and all that the device has missed. The app waits for each list, even empty. */
export function* sendState(hub: Hub, connection: Connection): Steps {
  const { store, post } = hub;
  let isPastTold = true;
  if (connection.isFreshSignIn) {
    // The phone ends its sign-in with `INIT`, and isn't told again.
    isPastTold = yield* sendPastErasures(hub, connection, STRANGERS_AHEAD);
    yield* repeatErasures(hub, connection);
  }
  const upTo = store.inbox.lastPositionFor(connection);
  const lastGroupPost = store.groupPosts.lastId();
  const isFlood = store.inbox.hasStrangersErasuresBeyond(connection, upTo, STRANGERS_AHEAD);
  yield* sendWaiting(hub, connection, isFlood ? "knownErasures" : "erasures", upTo);
  repeatWipe(hub, connection);
  sendTakenBackMeanwhile(hub, connection, upTo);

  yield* sendChats(hub, connection);
  const sendRinging = (data = hub.calls.waitingFor(connection)) =>
    post.send(connection, EScoketEvents.GET_PENDING_CALL, { data });
  hub.calls.remind(connection);
  // Behind many messages, a call would have stopped ringing.
  const ringing = hub.calls.waitingFor(connection);
  if (ringing.length > 0) sendRinging(ringing);
  yield* sendChatByChat(connection, [
    messagesFor(hub, connection, upTo),
    groupPostsFor(hub, connection, lastGroupPost),
  ]);
  sendRinging();
  // All of it: meanwhile the owner may have answered.
  if (!isPastTold) yield* sendPastErasures(hub, connection);
  if (isFlood) yield* sendWaiting(hub, connection, "erasures", upTo);
  if (connection.isFreshSignIn) yield* sendMissingFriends(hub, connection, []);
  yield* sendWaiting(hub, connection, "notices", upTo);
}

/** Each friend's record comes with a small picture, so friends leave in pages. */
function* sendFriends(hub: Hub, connection: Connection, numbers: readonly string[]): Steps {
  const { account } = connection;
  for (let at = 0; at < numbers.length; at += FRIENDS_PER_PAGE) {
    if (at > 0) yield "arrival";
    const page = numbers.slice(at, at + FRIENDS_PER_PAGE);
    const contacts = page.map((number) => hub.store.contacts.between(account, number));
    const data = friendRecords(hub, account, contacts);
    // The app answers an empty list with its own, for ever.
    if (data.length > 0) hub.post.send(connection, EScoketEvents.UPDATE_FRIENDS, { data });
  }
}

/** A phone that is still storing thousands lists what it has so far: they aren't sent again. */
export function* sendMissingFriends(hub: Hub, connection: Connection, known: string[]): Steps {
  const { account, friendsSentAt } = connection;
  const isKnown = new Set(known);
  const missing = hub.store.contacts
    .friendNumbersSince(account, friendsSentAt)
    .filter((number) => !isKnown.has(number));
  connection.friendsSentAt = Date.now();
  yield* sendFriends(hub, connection, missing);
}

/**
 * An earlier phone that the account comes back to still has as contacts, or as blocked, who are neither
 * since, and who has closed his account, unless he was blocked by then.
 */
export function sendFormerFriends(hub: Hub, connection: Connection, known: string[]): Steps {
  const { accounts, contacts } = hub.store;
  const { account: to } = connection;
  const isKnown = new Set(known);
  const met = contacts.everKeptBy(to).filter(({ other }) => isKnown.has(other));
  const open = accounts.openAmong(met.map(({ other }) => other));
  const type = EUPDATEUSERINFO.ACCOUNT_DELETED;
  const gone = met.filter(({ other, isBlocked }) => !open.has(other) && !isBlocked);
  for (const { other: from } of gone) {
    const farewell = { type, from, to, data: { type } };
    hub.post.send(connection, EScoketEvents.UPDATE_USER_REAL_TIMEINFO, farewell);
  }
  const former = met.filter(({ isFriend, isBlocked }) => !isFriend && !isBlocked);
  const numbers = former.map(({ other }) => other);
  return sendFriends(hub, connection, numbers);
}
