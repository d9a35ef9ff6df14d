import { z } from "zod";
import { createChatID, isOneToOne, partnerInChat } from "@/wire/chatId";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import type { SocketTransportPayload } from "@/wire/socket/codec";
import { firstNamed, type NamedMessage } from "@/wire/socket/shapes";
import type { Context } from "../../context";
import { refuse } from "../../refusal";
import { networkOf } from "../../security/address";
import type { Asker } from "../../security/lookups";
import { unlinkLongAway } from "../../security/sessions";
import { inStretches, type Steps } from "../../steps";
import type { DeviceRef } from "../../store/devices";
import { type InboxItem, type ItemName, MESSAGE_KIND } from "../../store/inbox";
import { type Connection, type Connections, takesLive } from "../line/connections";
import type { Parcel } from "../line/departures";
import { makeRoom } from "../line/held";
import { type Origin, originOf } from "../line/takers";
import type { Errands } from "../turns/errands";
import type { Turns } from "../turns/turns";
import { giveUpOldest } from "./absentPhone";
import { type Audience, hasAnswered } from "./gate";
import type { KeptFiles } from "./keptFiles";
import { countSent } from "./pace";
import { CHAT_HISTORY, MISSABLE } from "./rules";
import {
  countReached,
  countStored,
  hasSpace,
  isFromStranger,
  KB,
  LOOK_UP_KB,
  leaveDiskToReaders,
  mayReach,
  SHARE_WITH_FAREWELLS,
  type SizeLimit,
  shareFor,
  sizeLimitOf,
  takingReport,
} from "./space";

export const storedEvent = z.object({
  event: z.string(),
  payload: z.unknown(),
  /** The app never acknowledges this event, so it is forgotten once it has been sent. */
  isSentOnce: z.boolean().optional(),
  /** The event erases a chat. It goes ahead of the list of chats, which may bring that chat back. */
  isErasure: z.boolean().optional(),
});

/** An event that a device must get even if it is away. One with the same name replaces it. */
export type Notice = z.infer<typeof storedEvent> & {
  sender: string;
  conversationId: string;
  /** With the chat, the name under which the app deletes the notice. */
  created?: string;
  /** Tells apart notices that share the rest of their name. */
  topic?: string;
};

/** What the server has vouched for in a message. The rest passes unread. */
export interface StampedMessage {
  type: string;
  created: string;
  conversationId: string;
  user: string;
  sender: string;
  receiver: string;
}

export interface Envelope {
  type: string;
  from: string;
  to: string;
  conversationId: string;
  message: StampedMessage;
}

const kindOf = (type: string) => MESSAGE_KIND + type;

type Item = Omit<InboxItem, "position">;

function itemOf(notice: Notice): Item {
  const { sender, conversationId, created = "", topic = "", ...body } = notice;
  return { sender, conversationId, created, kind: `${body.event} ${topic}`, body };
}

/** The chat that an account's own event is about. Empty where it is about the account as a whole. */
function chatAbout(payload: unknown, account: string): string {
  const { conversation, chatId, message, conversationId } = recordFrom(payload);
  const named =
    textFrom(recordFrom(conversation).chatId) ||
    textFrom(chatId) ||
    textFrom(recordFrom(message).conversationId) ||
    textFrom(conversationId);
  const partner = partnerInChat(named, account);
  if (partner) return createChatID(account, partner);
  return isOneToOne(named) ? "" : named;
}

interface Delivery extends Pick<Parcel, "item"> {
  isErasure?: boolean | undefined;
  /**
   * The device has changed this itself, and has its answer at once. It hears of it again only behind what others had changed
   * there before, which would undo it.
   */
  isAnswered?: boolean;
  /** Gives the payload once more out of where that is kept, or nothing if it was taken back meanwhile. */
  reread?: (() => unknown) | undefined;
}

/** An event with its payload. Without one, `reread` gives that after the commit, if the event is to leave at all. */
type Said = readonly [event: string, payload?: unknown];

/** Sealed at once, and once more if it was shelved. */
function contentOf(
  { codec, socket }: Connection,
  [event, payload]: Said,
  reread?: Delivery["reread"],
) {
  const wrap = (given: unknown) => (given ? codec.wrap(given) : undefined);
  let wrapped = wrap(payload ?? reread?.());
  function leave(): boolean {
    wrapped ??= wrap(reread?.());
    if (wrapped) socket.emit(event, wrapped);
    return wrapped !== undefined;
  }
  const shelve = () => {
    wrapped = undefined;
  };
  const bytes = String(wrapped?.data ?? "").length;
  return { bytes, leave, shelve: reread && shelve };
}

type Rebuild = (body: unknown) => unknown;

/** An item as it is sent to who is here, and how that is made once more of what the store has. */
interface Live {
  event: string;
  payload: unknown;
  sizeLimit: SizeLimit;
  isErasure?: boolean | undefined;
  /** For messages alone. A notice may share its name with one, and is deleted with it. */
  rebuild?: Rebuild;
}

/** Made apart from the message itself, which mustn't stay in the memory for it. */
const inEnvelope = (envelope: object) => (message: unknown) => ({ ...envelope, message });

/** Whose word it is in which call, and whether the receiver has answered that, or has placed it. */
interface InCall extends Required<Pick<Parcel, "isCurrent">>, Pick<Delivery, "reread"> {
  callId: string;
  sender: Asker;
  isAnswered: boolean;
}

/** The ways in which something reaches a device. To be used within a turn. */
export function createPost(
  context: Context,
  connections: Connections,
  turns: Turns,
  { keptFiles, errands }: { keptFiles: KeptFiles; errands: Errands },
) {
  const { limiter } = context;
  const { inbox, devices } = context.store;

  function send({ socket, codec }: Connection, event: string, payload?: unknown): void {
    const wrapped = codec.wrap(payload);
    turns.afterCommit(() => socket.emit(event, wrapped));
  }

  /** From whom something comes, for the turns on a receiver's line. */
  const turnsOf =
    (sender: Asker, to: string, isInGroup: boolean, isAnswered = false) =>
    (): Origin => {
      const { account } = sender;
      const isKnown = isAnswered || hasAnswered(context.store, account, to);
      const network = context.networkFor(sender);
      return originOf({ account, network }, to, { isKnown, isInGroup });
    };

  /**
   * Never ahead of the connection's backlog, and not at all while its line is behind. Those from whom it comes take turns on
   * the line. Only what is said in one chat keeps its order.
   */
  function sendInOrder(
    connection: Connection,
    sender: Asker,
    [event, payload]: Said,
    groupId?: string,
    { isErasure = false, isAnswered = false, item, reread }: Delivery = {},
  ): void {
    const { held, line, account, missed } = connection;
    const isLive = takesLive(connection);
    if (!isLive && !held) {
      turns.afterCommit(line.departures.leaveToGreeting);
      return;
    }
    makeRoom(connection);
    const isOwn = sender.account === account;
    const chat =
      groupId ?? (isOwn ? chatAbout(payload, account) : createChatID(account, sender.account));
    const isLeftOut = () => held !== null && missed.has(chat);
    const makeContent = () => contentOf(connection, [event, payload], reread);
    // To seal a long post for hundreds takes far longer than to store it. A commit ends once its turns have taken long.
    const content = isAnswered || isLeftOut() ? null : makeContent();
    turns.afterCommit(() => {
      if (isLeftOut()) return;
      if (isAnswered && !held && !line.departures.hasWaitingIn(chat)) return;
      const parcel: Parcel = {
        ...{ chat, item, followsAll: isErasure && chat === "" },
        from: turnsOf(sender, account, groupId !== undefined),
        ...(content ?? makeContent()),
      };
      if (isLive) return line.departures.add(parcel);
      line.held += parcel.bytes;
      held?.push(parcel);
    });
  }

  const devicesIn = ({ account, except }: Audience) =>
    devices.holding(account).filter(({ udid }) => udid !== except);

  /**
   * A blocked sender never hears that there is no space: once there was some again, he would know
   * that the other had been here.
   */
  const isBlocked = ({ closeness }: Audience) => closeness === "blocked";

  const rereading = (device: DeviceRef, name: ItemName, build: Rebuild) => () => {
    const body = inbox.bodyOf(device, name);
    return body && build(body);
  };

  /**
   * Sends the event to each of the audience's devices that is here, and keeps the item for all. Past the sender's limit
   * for the day, which only erasures get to, it is just kept: the devices hear of it when they next connect.
   */
  function distribute(
    audience: Audience,
    addressees: readonly DeviceRef[],
    item: Item,
    { event, payload, sizeLimit, isErasure, rebuild }: Live,
  ): "sent" | "kept" {
    const text = JSON.stringify(item.body);
    const kilobytes = Buffer.byteLength(text) / KB;
    limiter.hold(sizeLimit, kilobytes);
    if (isBlocked(audience) && !hasSpace(context, audience)) return "kept";
    const isLive = mayReach(context, audience);
    const lookUp = isFromStranger(audience) ? LOOK_UP_KB : 0;
    countReached(context, audience, Math.max(kilobytes, lookUp));
    countSent(context, audience.sender, audience.account, kilobytes);
    const copy = { isFromStranger: isFromStranger(audience), ...item };
    const { sender, conversationId, created, kind } = item;
    const name = { sender, conversationId, created, kind };
    const presences = addressees.map((device) => {
      const present = connections.servedOn(device);
      const isHandedOver = isLive && present.some(takesLive);
      inbox.put(device, copy, isHandedOver, text);
      countStored(context, audience.sender, kilobytes);
      const reread = rebuild && rereading(device, name, rebuild);
      for (const connection of isLive ? present : []) {
        const more = { isErasure, item: name, reread };
        sendInOrder(connection, audience.sender, [event, payload], undefined, more);
      }
      return present.length > 0;
    });
    if (isFromStranger(audience)) {
      const { account, address } = audience.sender;
      inbox.noteNetwork(account, audience.account, networkOf(address));
    }
    return presences.includes(true) ? "sent" : "kept";
  }

  /**
   * Refuses for now what may fill this part of its sender's space. Soon no device of the audience that is long away
   * takes that up.
   */
  function putOff(audience: Audience, part = 1): never {
    leaveDiskToReaders(context);
    const { account, sender } = audience;
    if (!isFromStranger(audience)) {
      turns.run("Unlinking a device", () => unlinkLongAway(context, account));
      errands.run(sender, "Making space on an absent phone", () =>
        inStretches(giveUpOldest(context, audience, part), () => {}),
      );
    }
    // How full another's inbox is, is his own affair.
    return refuse("inbox_full", { isLasting: audience.closeness === "self" });
  }

  /** Refuses for now when there is no space, as `deliver` does. */
  function notify(audience: Audience, notice: Notice, addressees = devicesIn(audience)): void {
    if (addressees.length === 0) return;
    const item = itemOf(notice);
    const isOwn = audience.closeness === "self";
    const part = isOwn && notice.isErasure ? SHARE_WITH_FAREWELLS : 1;
    if (!isBlocked(audience) && !hasSpace(context, audience, part)) {
      // The two have one chat, and its newest erasure covers those before. So does an account's newest reverse PIN.
      const isCovering = notice.isErasure && (!isOwn || notice.topic);
      if (!isCovering) putOff(audience, part);
      for (const device of addressees) {
        inbox.removeOfChat(device, item.conversationId, item.kind);
      }
    }
    distribute(audience, addressees, item, {
      sizeLimit: isOwn ? "ownNoticeKb" : "noticeKb",
      ...notice,
    });
  }

  return {
    putOff,

    /** Like `send`, for a payload that the codec of the connection has wrapped already. */
    sendWrapped({ socket }: Connection, event: string, wrapped: SocketTransportPayload): void {
      turns.afterCommit(() => socket.emit(event, wrapped));
    },

    /** For what a group's members get: `groups/groupPost.ts` knows who they are. */
    sendInOrder,

    /** The server's own word to one connection. What comes from a person needs an `Audience`. */
    send,

    /** Like `send`, for an event that has no payload to be sealed. */
    sendPlain({ socket }: Connection, event: string): void {
      turns.afterCommit(() => socket.emit(event));
    },

    /** A word that the app never acknowledges: at once if the device is here, else kept for it. */
    sendOnce(device: DeviceRef, notice: Notice): void {
      const present = connections.servedOn(device);
      for (const connection of present) send(connection, notice.event, notice.payload);
      if (present.length === 0) inbox.put(device, itemOf({ ...notice, isSentOnce: true }));
    },

    /** For those who are connected; the others miss it. Whoever tells friends much asks `mayFollow` first. */
    tell(audience: Audience, event: string, payload: unknown): void {
      const { account, except, sender } = audience;
      if (!mayReach(context, audience)) return;
      const kilobytes = JSON.stringify(payload).length / KB;
      countReached(context, audience, kilobytes);
      countSent(context, sender, account, kilobytes);
      for (const connection of connections.served(account)) {
        if (connection.udid !== except) sendInOrder(connection, sender, [event, payload]);
      }
    },

    /** What belongs to a call, ahead of any backlog. Whoever is in one with the receiver is no stranger to him there. */
    sendInCall(
      connection: Connection,
      { callId, sender, isAnswered, isCurrent, reread }: InCall,
      said: Said,
    ): void {
      const { account, line } = connection;
      const from = turnsOf(sender, account, false, isAnswered);
      const content = contentOf(connection, said, reread);
      turns.afterCommit(() => line.departures.add({ chat: callId, isCurrent, from, ...content }));
    },

    /** For those of the audience who watch the sender. */
    tellWatchers({ sender, account }: Audience, event: string, ...payload: unknown[]): void {
      for (const { watched, socket } of connections.served(account)) {
        if (watched.has(sender.account)) turns.afterCommit(() => socket.emit(event, ...payload));
      }
    },

    notify: (audience: Audience, notice: Notice) => notify(audience, notice),

    /** Like `notify`, for a read mark. For each device, only the one that reaches furthest waits. */
    notifyRead(audience: Audience, notice: Notice, readUpTo: number): void {
      const { conversationId, kind } = itemOf(notice);
      const addressees = devicesIn(audience).filter(
        (device) => !inbox.hasReadMarkBeyond(device, conversationId, kind, readUpTo),
      );
      for (const device of addressees) inbox.removeOfChat(device, conversationId, kind);
      notify(audience, notice, addressees);
    },

    /** Keeps a copy for each device until it is deleted from there. Says how far it got. */
    deliver(audience: Audience, envelope: Envelope): "sent" | "kept" | "noDevice" {
      const addressees = devicesIn(audience);
      keptFiles.follow(audience, addressees, envelope.message);
      if (addressees.length === 0) return "noDevice";
      const { message: body, ...rest } = envelope;
      const { from: sender, conversationId } = rest;
      const part = shareFor(body.type);
      const fits = isBlocked(audience) || hasSpace(context, audience, part, body);
      const reached = fits ? addressees : takingReport(context, audience, addressees, body.type);
      // Put off, a mark of delivery would have its sender told that too much of what he wrote is undelivered.
      const isMark = body.type === EMsgTypes.delivery;
      if (reached.length < addressees.length && !isMark) putOff(audience, part);
      const item = { sender, conversationId, created: body.created, kind: kindOf(body.type), body };
      const sizeLimit = sizeLimitOf(body.type);
      return distribute(audience, reached, item, {
        event: EScoketEvents.chatConfig,
        payload: envelope,
        sizeLimit,
        rebuild: inEnvelope(rest),
      });
    },

    /**
     * Takes back what waits of the chats' history and was written up to then. An erasing device that names what it
     * `had` takes nothing else that was written since the first of that.
     */
    withdraw(
      audience: Audience,
      chatIds: readonly string[],
      upTo: number,
      had: readonly NamedMessage[] = [],
    ): void {
      const kinds = CHAT_HISTORY.map(kindOf);
      const spared = { kinds: MISSABLE.map(kindOf), after: firstNamed(had), named: had };
      const end = inbox.lastPosition();
      function* steps(): Steps {
        for (const device of devicesIn(audience)) {
          yield* inStretches(
            inbox.withdraw(device, { chatIds, kinds, upTo, end, spared }),
            () => {},
          );
        }
        yield* keptFiles.releaseUpTo(audience, chatIds, upTo, had);
      }
      errands.begin(audience.sender, "Taking back what waits", steps());
    },

    hasWaiting: (
      device: DeviceRef,
      chatId: string,
      types: readonly string[],
      writtenAfter: number,
      had?: readonly NamedMessage[],
    ) => inbox.hasOfChat(device, chatId, types.map(kindOf), writtenAfter, had),
  };
}

export type Post = ReturnType<typeof createPost>;
