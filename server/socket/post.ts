import { z } from "zod";
import { EScoketEvents } from "@/wire/enums";
import type { Claim } from "../security/guard";
import type { Store } from "../store";
import type { InboxItem } from "../store/inbox";
import type { Connection, Connections } from "./connections";
import type { Turns } from "./turns";

const storedEvent = z.object({
  event: z.string(),
  payload: z.unknown(),
  /** The app never says that it has this one, so it is forgotten once it has been sent. */
  isSentOnce: z.boolean().optional(),
  /** It wipes a chat, so it must not arrive behind what has been written there since. */
  isErasure: z.boolean().optional(),
});

/** An event that a device must get even if it is away. One with the same name replaces it. */
export type Notice = z.infer<typeof storedEvent> & {
  sender: string;
  conversationId: string;
  /** With the chat, the name under which the app deletes it. */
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

/** All devices of an account, or all but one. */
export interface Audience {
  account: string;
  except?: string;
}

export const otherDevicesOf = ({ account, udid }: Claim): Audience => ({ account, except: udid });

const MESSAGE_KIND = "message ";
const kindOf = (type: string) => MESSAGE_KIND + type;
const isMessage = ({ kind }: InboxItem) => kind.startsWith(MESSAGE_KIND);

/** The ways in which something reaches a device. To be used within a turn. */
export function createPost(store: Store, connections: Connections, turns: Turns) {
  const { inbox, devices } = store;

  function send({ socket, codec }: Connection, event: string, payload?: unknown): void {
    turns.afterCommit(() => socket.emit(event, codec.wrap(payload)));
  }

  const devicesIn = ({ account, except }: Audience) =>
    devices.holding(account).filter(({ udid }) => udid !== except);

  function notifyDevice(device: Claim, notice: Notice): void {
    const { sender, conversationId, created = "", topic = "", ...body } = notice;
    const present = connections.servedOn(device);
    for (const connection of present) send(connection, body.event, body.payload);
    if (body.isSentOnce && present.length > 0) return;
    const item = { sender, conversationId, created, kind: `${body.event} ${topic}`, body };
    inbox.put(device, item, present.length > 0);
  }

  return {
    send,
    notifyDevice,

    /** Presence is the one thing that the app reads as it comes. */
    sendPlain({ socket }: Connection, event: string, ...payload: unknown[]): void {
      turns.afterCommit(() => socket.emit(event, ...payload));
    },

    /** For those who are connected; the others miss it. */
    tell({ account, except }: Audience, event: string, payload: unknown): void {
      for (const connection of connections.served(account)) {
        if (connection.udid !== except) send(connection, event, payload);
      }
    },

    notify(audience: Audience, notice: Notice): void {
      for (const device of devicesIn(audience)) notifyDevice(device, notice);
    },

    /** Keeps a copy for each device until it is deleted from there. Says how far it got. */
    deliver(audience: Audience, envelope: Envelope): "sent" | "kept" | "noDevice" {
      const { from: sender, conversationId, message: body } = envelope;
      const item = { sender, conversationId, created: body.created, kind: kindOf(body.type), body };
      const presences = devicesIn(audience).map((device) => {
        const present = connections.servedOn(device);
        inbox.put(device, item, present.length > 0);
        for (const connection of present) send(connection, EScoketEvents.chatConfig, envelope);
        return present.length > 0;
      });
      if (presences.length === 0) return "noDevice";
      return presences.includes(true) ? "sent" : "kept";
    },

    /** Takes back the waiting messages of these types in one chat. */
    withdraw(audience: Audience, chatId: string, types: readonly string[]): void {
      for (const device of devicesIn(audience)) {
        inbox.removeOfChat(device, chatId, types.map(kindOf));
      }
    },

    countWaiting: (device: Claim, types: readonly string[]) =>
      inbox.countOfKinds(device, types.map(kindOf)),

    /** Everything that waits for the device, oldest first, which the caller must now send. */
    collect(device: Claim) {
      const items = inbox.waitingFor(device);
      const notices = items
        .filter((item) => !isMessage(item))
        .map(({ body, position }) => ({ ...storedEvent.parse(body), position }));
      for (const { isSentOnce, position } of notices) if (isSentOnce) inbox.removeAt(position);
      inbox.markHandedOver(device);
      return { messages: items.filter(isMessage).map(({ body }) => body), notices };
    },
  };
}

export type Post = ReturnType<typeof createPost>;
