/** Which events are kept on the phone, from when and for how long. */
import type { PendingSocketEvent } from "@/db/pendingEvents";
import { EConvoType, EGroupEvents, EMsgTypes, EScoketEvents } from "@/wire/enums";
import { numberFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { MINUTE_MS } from "@/wire/time";

/**
 * `first`: stored before it is sent. `whenLost`: stored only once it is known not to have arrived,
 * which saves two commits on events that come with every message. A kill may take such an event, and
 * the server makes up for it: it hands the message over again, or had nothing to learn.
 */
export type Keeping = "first" | "whenLost" | "never";

const BY_NAME = new Map<string, Keeping>([
  ["typing", "never"],
  ["stopTyping", "never"],
  // A call's word about a call that is long over would end the next one.
  [EScoketEvents.ONCONFIGCHANGE, "never"],
  [EScoketEvents.DELETE_MULTIPLE_MESSAGES, "whenLost"],
  [EScoketEvents.DELIVERY_ACKNOWLEDGEMENT, "whenLost"],
  [EScoketEvents.UPDATE_SENT_STATUS, "whenLost"],
  [EScoketEvents.GROUP_MESSAGES_REMOVE_MESSAGES_BY_ID, "whenLost"],
  [EScoketEvents.JOINFRIENDSROOM, "whenLost"],
]);

/** For how long others may still wait for a piece of news. */
export const NEWS_LIFE_MS = 48 * 60 * MINUTE_MS;
/**
 * Events of a reverse PIN never grow old: the phone may be in other hands for weeks. They erase
 * nothing newer than they are.
 */
export const REVERSE_PIN_EVENTS: readonly string[] = [
  EScoketEvents.REVERSE_PIN_TRIGGERED,
  EGroupEvents.GROUP_REVERSE_PIN_TRGIGGERED,
];

export function keepingOf(eventName: string, data: unknown): Keeping {
  const isDeliveryReport =
    eventName === EScoketEvents.chatConfig &&
    recordFrom(recordFrom(data).message).type === EMsgTypes.delivery;
  return isDeliveryReport ? "whenLost" : (BY_NAME.get(eventName) ?? "first");
}

const DEEDS: readonly string[] = [
  EScoketEvents.SYNC_USER_SETTINGS,
  EScoketEvents.DELETE_CALLS,
  // The device may be in a thief's hands.
  "logoutUser",
  ...REVERSE_PIN_EVENTS,
];

/** What a person has done, though no change here shares its commit: a mute shows once the server has answered. */
function isDeed({ eventName, eventData }: PendingSocketEvent): boolean {
  if (DEEDS.includes(eventName)) return true;
  const { type } = recordFrom(eventData);
  // Without this event, the other devices would go on counting messages that have been read.
  if (eventName === EScoketEvents.chatConfig) return type === EMsgTypes.messageSeen;
  const isMute = type === EConvoType.MUTE || type === EConvoType.UNMUTE;
  return eventName === EScoketEvents.convoConfig && isMute;
}

/** A mute begins as it is chosen, and one that is told after its end would silence a chat for a time that nobody chose. */
function isMuteRunOut({ eventName, eventData, dateAdded }: PendingSocketEvent, now: number) {
  const { type, muteFor, chosenAt } = recordFrom(eventData);
  const isMute = eventName === EScoketEvents.convoConfig && type === EConvoType.MUTE;
  return isMute && (numberFrom(chosenAt) || dateAdded) + numberFrom(muteFor) * MINUTE_MS < now;
}

/** News grows old. A change doesn't: until it is told, the other side goes on showing what was. */
export function isWorthSending(event: PendingSocketEvent, now: number): boolean {
  if (BY_NAME.get(event.eventName) === "never" || isMuteRunOut(event, now)) return false;
  return event.tellsOfChange || event.dateAdded >= now - NEWS_LIFE_MS || isDeed(event);
}
