/**
 * Word for phones that aren't here. It names people as their receiver knows them, and holds nothing of
 * what was written: neither comes from the sender's phone.
 */
import { createChatID, isOneToOne } from "@/wire/chatId";
import { EConvoType, EPushTypes } from "@/wire/enums";
import { type CallOverPush, type CallPush, type DeviceChangePush, erasurePush } from "@/wire/push";
import { createCache } from "../../cache";
import type { Context, ServerEvents } from "../../context";
import { MOST_UNTOLD, type News } from "../../push/service";
import { wantsToHearOf } from "../../push/wishes";
import { handleOf } from "../../security/deviceHandle";
import type { Asker } from "../../security/lookups";
import type { DeviceRef } from "../../store/devices";
import type { Group } from "../../store/groups";
import { MINUTE, SECOND } from "../../time";
import { referralRecord } from "../../views/referral";
import { type Connection, type Connections, type Given, takesLive } from "../line/connections";
import { STRANGERS } from "../line/takers";
import type { Turns } from "../turns/turns";
import { type Audience, hasAnswered } from "./gate";
import type { Notice } from "./post";
import { CONTENT } from "./rules";

/** A dead line is found out within seconds. What it was given before may not have arrived. */
const IN_DOUBT_FOR = MINUTE;
const RINGS_FOR = 50 * SECOND;
/** Phones on a bad line send again what has long arrived. */
const MESSAGES_REMEMBERED = 20_000;
const ERASED = "erased";

interface Cause {
  /** Where whoever has caused it takes his turns. */
  network?: string;
  /**
   * Who has sent an invitation. Receivers who don't know him aren't told the group's name, which he
   * may word as he likes.
   */
  host?: string;
}

interface GroupNews extends Pick<Cause, "host"> {
  /** The receivers, and the kind of push that each gets. */
  to: ReadonlyMap<string, EPushTypes>;
  message: { user: string; created: string };
}

interface Written extends Cause {
  sender: string;
  created: string;
  type: EPushTypes;
}

interface Ringing extends Pick<CallPush, "id" | "from"> {
  isAudioCall: boolean;
  pushId: string;
  isRinging(): boolean;
  /** Whether the phone has answered to it in any way. A line may take a while to be found dead. */
  hasReached(udid: string): boolean;
}

interface Rung
  extends Pick<CallOverPush, "to" | "isAudioCall">,
    Pick<Ringing, "from" | "hasReached"> {
  /** Those that a push was sent to. */
  phones: DeviceRef[];
}

const isInDoubt = ({ news, inDoubtUntil }: Given) => Date.now() < inDoubtUntil && news.isWaiting();

const asText = (isOn: boolean) => (isOn ? "true" : "false");

/** To be used within a turn. */
export function createPushes(context: Context, connections: Connections, turns: Turns) {
  const { store, pushService, networkFor } = context;
  /** Calls of which phones were told, and which. */
  const rung = new Map<string, Rung>();

  const told = createCache<true>(MESSAGES_REMEMBERED);

  function send(phone: DeviceRef, { compose, isWaiting, isFirstWord }: News): void {
    const letter = compose();
    if (!letter) return;
    turns.afterCommit(() => {
      if (isFirstWord?.() !== false) pushService.send(phone, { ...letter, isWaiting });
    });
  }

  /** Each call has a topic of its own: whoever rings a laptop day after day would fill the memory. */
  function forgetHeard(connection: Connection): void {
    const { unheard, unheardCheckedAt } = connection;
    if (Date.now() < unheardCheckedAt + IN_DOUBT_FOR) return;
    connection.unheardCheckedAt = Date.now();
    for (const [topic, given] of unheard) if (!given.some(isInDoubt)) unheard.delete(topic);
  }

  function noteGiven({ unheard }: Connection, given: Given): void {
    const { topic } = given.news;
    unheard.set(topic, [given, ...(unheard.get(topic) ?? [])].slice(0, MOST_UNTOLD));
  }

  function tell(phone: DeviceRef, news: News): void {
    if (!store.pushAddresses.find(phone)) return;
    const present = connections.servedOn(phone);
    if (present.length === 0) send(phone, news);
    const given = { news, inDoubtUntil: Number.POSITIVE_INFINITY };
    for (const connection of present) {
      forgetHeard(connection);
      noteGiven(connection, given);
    }
    const isLive = present.every(takesLive);
    // Only then does it stand among what waits for its turn on a line, if it has to.
    turns.afterCommit(() => {
      const hasLeft = isLive && present.every(({ line }) => line.departures.waiting.words === 0);
      if (hasLeft) given.inDoubtUntil = Date.now() + IN_DOUBT_FOR;
    });
  }

  function isFirstWordOf(created: string, phone: DeviceRef, chatId: string): boolean {
    const name = [phone.account, phone.udid, chatId, created].join(" ");
    const isFirst = !told.has(name);
    told.set(name, true);
    return isFirst;
  }

  /** Only their names: while a push service is down, each push keeps hold of its phone for an hour. */
  const phonesOf = (account: string, except?: string): DeviceRef[] =>
    store.devices
      .holding(account)
      .filter(({ signedIn, udid }) => signedIn && udid !== except)
      .map(({ udid }) => ({ account, udid }));

  /** Somebody who knows only the former PIN may have the phone. */
  const mayReadNames = (phone: DeviceRef) => !store.devices.find(phone)?.namesNobody;

  /** Empty for those who don't want to be named. */
  function nameOf(person: string, phone: DeviceRef): string {
    const account = store.accounts.get(person);
    if (account.profile.hideNameInPush || !mayReadNames(phone)) return "";
    return referralRecord(context, phone.account, account).userName;
  }

  /** What a push shows of a chat, or null if that has gone. */
  function chatFor(phone: DeviceRef, chatId: string, { sender, host }: Written) {
    const { account: to } = phone;
    if (isOneToOne(chatId)) {
      const pushToken = store.conversations.chat(to, chatId)?.pushId ?? "";
      return { pushToken, title: nameOf(sender, phone) };
    }
    const group = store.groups.find(chatId);
    if (!group) return null;
    const { groupName, pushId: pushToken } = group.details;
    const isKnown = !host || store.contacts.between(to, host).isFriend;
    return { pushToken, title: isKnown && mayReadNames(phone) ? groupName : "" };
  }

  /** Each chat has its own, and an invitation counts among its host's words. All whom the receiver has never answered have one. */
  function shareOf(to: string, chatId: string, { sender, host }: Written): string {
    const author = isOneToOne(chatId) ? sender : host;
    if (!author) return chatId;
    return hasAnswered(store, author, to) ? createChatID(author, to) : STRANGERS;
  }

  function tellOfMessage(phone: DeviceRef, chatId: string, message: Written): void {
    const { account: to } = phone;
    const { sender, created, type, network } = message;
    // Whoever is out of reach for a while gets only the newest of a topic.
    const topic = type === EPushTypes.GroupMention ? `${chatId} ${type}` : chatId;
    const isWanted = () => wantsToHearOf(store, to)(chatId);
    tell(phone, {
      topic,
      isWaiting() {
        const hasYetToCome = isOneToOne(chatId)
          ? store.inbox.has(phone, created, chatId)
          : store.groupPosts.has(phone, chatId, sender, created);
        return (
          hasYetToCome &&
          !store.contacts.between(to, sender).isBlocked &&
          !store.news.isRead(phone, chatId, sender, created) &&
          isWanted()
        );
      },
      isFirstWord: () => isFirstWordOf(created, phone, chatId),
      compose() {
        const chat = isWanted() ? chatFor(phone, chatId, message) : null;
        const share = shareOf(to, chatId, message);
        return chat && { topic, data: { type, to, chatId, ...chat }, network, share };
      },
    });
  }

  /** The device is to erase the account's chats, and `notice` waits there until it has heard. */
  function clearShownOn(
    phone: DeviceRef,
    { created = "", conversationId }: Pick<Notice, "created" | "conversationId">,
  ): void {
    const data = erasurePush(phone.account);
    // After a stop, nothing but the topic tells for which notice this was.
    const topic = [ERASED, conversationId, created].join(":");
    tell(phone, {
      topic,
      isWaiting: () => store.inbox.has(phone, created, conversationId),
      compose: () => ({ topic, data }),
    });
  }

  /** For a phone that the last stop has kept from hearing of it. Calls and device changes are no chats, and are over. */
  function tellAnew(phone: DeviceRef, chatId: string): void {
    const [word, conversationId = "", created = ""] = chatId.split(":");
    if (word === ERASED) {
      clearShownOn(phone, { conversationId, created });
      return;
    }
    const news = store.news.waitingFor(phone, CONTENT).find((it) => it.chatId === chatId);
    const type = isOneToOne(chatId) ? EPushTypes.Message : EPushTypes.GroupMessage;
    if (news) tellOfMessage(phone, chatId, { ...news, type });
  }

  return {
    clearShownOn,

    clearShown({ account, except }: Audience, notice: Notice): void {
      for (const phone of phonesOf(account, except)) clearShownOn(phone, notice);
    },

    /** For the server's stop: a push that hasn't arrived, or a message on a dead line, is known to the memory alone. */
    noteUntold(): void {
      const inDoubt = connections
        .all()
        .flatMap((phone) =>
          [...phone.unheard]
            .filter(([, given]) => given.some(isInDoubt))
            .map(([topic]) => ({ phone, topic })),
        );
      for (const { phone, topic } of [...inDoubt, ...pushService.untold()]) {
        // Mentions have a topic of their own, which begins with their chat.
        const [chatId = ""] = topic.split(" ", 1);
        store.pushAddresses.owe(phone, chatId);
      }
    },

    /** Once phones have had the time to come back. There may be thousands, and others pass between any two. */
    tellUntold: function tellNext(): void {
      const what = "Telling what a stop left untold";
      let isMore = false;
      turns.take({
        what,
        work() {
          const owed = store.pushAddresses.takeOwed();
          isMore = owed !== null;
          try {
            if (owed) tellAnew(owed, owed.chatId);
          } catch (error) {
            // It is owed no more, or it would come first at every start, and hold back all others.
            context.settings.reportFault(what, error);
          }
        },
        onFailure(error) {
          isMore = false;
          context.settings.reportFault(what, error);
        },
        onEnd: () => isMore && tellNext(),
      });
    },

    /** For a message in the chat of two. */
    ofMessage(
      { account: to, sender, except }: Audience,
      { type, created }: { type: EPushTypes; created: string },
    ): void {
      // Not the sender himself: his closed socket would stay for as long as a push waits.
      const { account: from } = sender;
      const network = networkFor(sender);
      const chatId = createChatID(from, to);
      for (const phone of phonesOf(to, except)) {
        tellOfMessage(phone, chatId, { type, created, sender: from, network });
      }
    },

    inGroup(caller: Asker, { id: chatId }: Group, { to, message, host }: GroupNews): void {
      const { user: sender, created } = message;
      const network = networkFor(caller);
      for (const [account, type] of to) {
        for (const phone of phonesOf(account)) {
          tellOfMessage(phone, chatId, { type, created, sender, network, host });
        }
      }
    },

    ring({ account: to, sender }: Audience, call: Ringing): void {
      if (!store.accounts.get(to).profile.enableCallNotification) return;
      const { id, from, hasReached } = call;
      const isAudioCall = asText(call.isAudioCall);
      const dateAdded = String(Date.now());
      const network = networkFor(sender);
      function begunOn(phone: DeviceRef): CallPush {
        const callerName = nameOf(from, phone);
        return {
          ...{ type: "call", to, id, from, callerName, isAudioCall, pushToken: call.pushId },
          caller: JSON.stringify({ name: callerName, yarvoNumber: from }),
          dateAdded,
        };
      }
      const phones: DeviceRef[] = [];
      rung.set(id, { phones, to, from, isAudioCall, hasReached });
      for (const phone of phonesOf(to)) {
        tell(phone, {
          topic: id,
          isWaiting: call.isRinging,
          compose() {
            phones.push(phone);
            return { topic: id, life: RINGS_FOR, data: begunOn(phone), network };
          },
        });
      }
    },

    /** The call was answered, declined or given up. A phone that has come back since knows by itself. */
    stopRinging(id: string, isMissed: boolean): void {
      const call = rung.get(id);
      if (!call) return;
      rung.delete(id);
      const { phones, from, hasReached, ...shown } = call;
      const chatId = createChatID(from, call.to);
      const pushToken = store.conversations.chat(call.to, chatId)?.pushId ?? "";
      function letterFor(phone: DeviceRef) {
        const data: CallOverPush = {
          ...{ type: "callOver", id, ...shown, isMissed: asText(isMissed), chatId, pushToken },
          title: nameOf(from, phone),
        };
        return { topic: id, data };
      }
      const isHere = (phone: DeviceRef) => connections.servedOn(phone).length > 0;
      for (const phone of phones) {
        const letter = letterFor(phone);
        // Sent even if another phone has answered: a phone without a line would go on saying that somebody calls.
        if (!isHere(phone)) turns.afterCommit(() => pushService.send(phone, letter));
      }
      if (!isMissed) return;
      const until = Date.now() + IN_DOUBT_FOR;
      for (const phone of phonesOf(call.to).filter(isHere)) {
        const isWaiting = () => Date.now() < until && !hasReached(phone.udid);
        tell(phone, { topic: id, isWaiting, compose: () => letterFor(phone) });
      }
    },

    /** What has yet to be pushed comes with the greeting. If this line dies first, the phone is told of it after all. */
    onArrive(connection: Connection): void {
      turns.afterCommit(() => {
        // It may have left again within the same commit.
        if (!connections.has(connection)) return;
        for (const letter of pushService.takeBack(connection).toReversed()) {
          const { topic, isWaiting } = letter;
          if (!isWaiting) continue;
          const news = { topic, isWaiting, compose: () => letter };
          noteGiven(connection, { news, inDoubtUntil: Number.POSITIVE_INFINITY });
        }
      });
    },

    /**
     * The last news sent over this connection may have been lost with it. If the device has another one, they come there
     * with the greeting, which may take long.
     */
    onLeave(connection: Connection): void {
      const { account, udid } = connection;
      const others = connections.servedOn(connection);
      for (const [topic, given] of connection.unheard) {
        const lost = given.filter(isInDoubt);
        for (const it of lost.toReversed()) {
          // The push may wait for an hour, and mustn't keep the closed socket in memory.
          if (others.length === 0) send({ account, udid }, it.news);
          it.inDoubtUntil = Number.POSITIVE_INFINITY;
        }
        for (const { unheard } of others) {
          const all = new Set([...(unheard.get(topic) ?? []), ...lost]);
          unheard.set(topic, [...all].slice(0, MOST_UNTOLD));
        }
      }
      turns.afterCommit(() => connection.unheard.clear());
    },

    /** An app that is open in the background takes its leave at once, data and all. */
    onDeviceMoved({ account, udid, newUdid, clearData }: ServerEvents["deviceMoved"][0]): void {
      const phone = { account, udid };
      if (connections.ofDevice(phone).length > 0) return;
      const topic = EConvoType.DEVICE_CHANGED;
      const names = { to: account, _from: account, _to: account, udid: handleOf(newUdid) };
      const data: DeviceChangePush = { type: topic, ...names, isDeleteData: asText(clearData) };
      pushService.send(phone, { topic, data });
    },
  };
}

export type Pushes = ReturnType<typeof createPushes>;
