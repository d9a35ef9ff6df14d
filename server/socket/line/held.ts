/** What happens while a device's backlog leaves is held behind that. */
import type { Connection } from "./connections";
import type { Parcel } from "./departures";

/** Those chats first of which least is held. */
export function heldByChat(held: readonly Parcel[]) {
  const chats = new Map<string, { chat: string; bytes: number; parcels: Parcel[] }>();
  for (const parcel of held) {
    const { chat } = parcel;
    const known = chats.get(chat) ?? { chat, bytes: 0, parcels: [] };
    known.bytes += parcel.bytes;
    known.parcels.push(parcel);
    chats.set(chat, known);
  }
  return [...chats.values()].sort((one, other) => one.bytes - other.bytes);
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
