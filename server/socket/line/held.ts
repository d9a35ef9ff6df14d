/** What happens while a device's backlog leaves is held behind that. */
import { isOneToOne } from "@/wire/chatId";
import type { Connection } from "./connections";
import type { Parcel } from "./departures";
import { leastFirst, noteSaid, type WholeChat } from "./takers";

interface HeldChat extends WholeChat {
  chat: string;
  parcels: Parcel[];
}

/** In the order in which they may leave. */
export function heldByChat(held: readonly Parcel[]): HeldChat[] {
  const chats = new Map<string, HeldChat>();
  for (const parcel of held) {
    const { chat, bytes } = parcel;
    const known: HeldChat = chats.get(chat) ?? {
      ...{ chat, bytes: 0 },
      ...{ authors: new Map(), parcels: [] },
    };
    known.bytes += bytes;
    if (!isOneToOne(chat)) {
      const [, , author] = parcel.from();
      noteSaid(known, author, bytes);
    }
    known.parcels.push(parcel);
    chats.set(chat, known);
  }
  return leastFirst([...chats.values()]).map((it) => it.chat);
}

/** Once too much is held, the chats that have most to say are left to the next greeting, and silence no other. */
export function makeRoom(connection: Connection): void {
  const { held, line, missed } = connection;
  if (!held || line.held <= line.allowance) return;
  connection.isBehind = true;
  let bytesLeft = line.held;
  for (const { chat, bytes } of heldByChat(held).toReversed()) {
    if (bytesLeft <= line.allowance / 2) break;
    missed.add(chat);
    bytesLeft -= bytes;
  }
  for (const parcel of held.splice(0)) {
    if (missed.has(parcel.chat)) line.held -= parcel.bytes;
    else held.push(parcel);
  }
}
