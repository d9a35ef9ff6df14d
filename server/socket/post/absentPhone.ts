/**
 * Space for those who write to somebody whose phone is gone, though he goes on with another device. The phone may come
 * back, or a new one take its place, so as much as possible goes on waiting.
 */
import { createChatID } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { listFrom, recordFrom } from "@/wire/json";
import { hasTrait } from "@/wire/messageTypes";
import { latestPlausible } from "@/wire/time";
import type { Context } from "../../context";
import { isLongAway } from "../../security/sessions";
import type { Device } from "../../store/devices";
import type { InboxItem } from "../../store/inbox";
import type { Audience } from "./gate";
import { hasRoom } from "./space";

/** The oldest go until no more than this is taken, so that it isn't done for each message. */
const SHARE_ONCE_MADE = 0.75;

/** Their content says which messages they are about. Without those, they do nothing. */
const ABOUT_OTHERS: readonly unknown[] = [
  EMsgTypes.delivery,
  EMsgTypes.messageNotDelivered,
  EMsgTypes.bubbleMessageSeen,
  EMsgTypes.viewOnceOpened,
  EMsgTypes.deleteMessages,
  EMsgTypes.deleteMessageForMe,
];

function namedIn({ content, cameWith }: Record<string, unknown>): string[] {
  const list = listFrom(content);
  const others = String(cameWith ?? "").split(",");
  return [...(list.length > 0 ? list : [content]), ...others].map(String).filter(Boolean);
}

/** What the devices that are `away` needn't be told, since one that is `here` has it. */
function dispensable(
  { inbox }: Context["store"],
  away: readonly Device[],
  here: readonly Device[],
) {
  // Whatever was written since has gone to all devices: none is linked without the phone.
  const since = latestPlausible(Math.max(...away.map(({ lastSeen }) => lastSeen ?? 0)));
  const isSince = (created: string) => Number(created) > since;

  return (device: Device, { created, conversationId, body }: InboxItem): boolean => {
    const message = recordFrom(body);
    const isContent = hasTrait(String(message.type), "content");
    if (!isContent && !ABOUT_OTHERS.includes(message.type)) return false;
    // The device may have what was written before.
    const named = isContent ? [created] : namedIn(message);
    if (!named.every(isSince)) return false;
    if (here.every((other) => inbox.has(other, created, conversationId))) return false;
    // What still waits there goes on needing word of what became of it.
    return isContent || inbox.notWaiting(device, conversationId, named).length === named.length;
  };
}

/**
 * For a sender who was refused `part` of his space. Of a friend's chat alone, unless all that waits is too much: he
 * mustn't be able to take others' words from the phone.
 */
export function* giveUpOldest(context: Context, audience: Audience, part: number): Generator<void> {
  const { store, limiter } = context;
  const { sender, account, closeness } = audience;
  const devices = store.devices.holding(account);
  const away = devices.filter(isLongAway);
  const here = devices.filter((device) => !isLongAway(device));
  if (here.length === 0 || !away.some(({ role }) => role === "primary")) return;

  const most = limiter.most("waitingItems") * SHARE_ONCE_MADE;
  let length = store.inbox.lengthFor(account);
  const hasRoomIn = (share: number) => hasRoom(context, audience, share, length);
  // He was refused for another reason, or the one before him has made room.
  if (hasRoomIn(part)) return;

  const mayGo = dispensable(store, away, here);
  const chatId = closeness === "self" ? null : createChatID(sender.account, account);
  const isConcerned = (item: InboxItem) =>
    length > most || (chatId ? item.conversationId === chatId : item.sender === account);
  // One that comes back meanwhile gets all that still waits.
  const isStillAway = (device: Device) => isLongAway(store.devices.find(device) ?? device);
  for (const device of away) {
    const upTo = store.inbox.lastPositionFor(device);
    let after = 0;
    while (after < upTo && isStillAway(device)) {
      const items = store.inbox.messagesFor(device, [after, upTo]);
      for (const item of items) {
        yield;
        if (!isConcerned(item) || !mayGo(device, item)) continue;
        store.inbox.removeAt(item.position);
        length -= 1;
        if (length <= most && hasRoomIn(part * SHARE_ONCE_MADE)) return;
      }
      after = items.at(-1)?.position ?? upTo;
    }
  }
}
