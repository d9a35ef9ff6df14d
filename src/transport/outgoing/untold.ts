/**
 * Erasures that the server hasn't heard of. Until it has, it goes on naming chats that are gone
 * here. Once it has, it announces again each chat that goes on.
 */
import { dbService } from "@/db";
import type { PendingSocketEvent } from "@/db/pendingEvents";
import { EConvoType, EScoketEvents } from "@/wire/enums";
import { parseJson, recordFrom } from "@/wire/json";

const ALL_CHATS = "all";

interface Heard {
  account: string;
  erased: string;
  at: number;
}

/**
 * Erasures that the server has heard of, by the event's row. Only what it has sent since then takes
 * them into account.
 */
const heard = new Map<number, Heard>();
/** By account, when the latest word came that another device had erased all chats. */
const wipedElsewhere = new Map<string, number>();
let lastMoment = 0;

/** The place of an event that comes from the server just now, among the server's acknowledgements. */
export function momentOfArrival(): number {
  lastMoment += 1;
  return lastMoment;
}

/** The chat that the event erases, or all of them. */
function erasedBy({ eventName, eventData }: PendingSocketEvent): string | undefined {
  if (eventName === EScoketEvents.REVERSE_PIN_TRIGGERED) return ALL_CHATS;
  if (eventName !== EScoketEvents.convoConfig) return undefined;
  const { type, conversation } = recordFrom(parseJson(eventData));
  const isErasure = type === EConvoType.DELETEFOREVEYONE || type === EConvoType.DELETE_FOR_ME;
  return isErasure ? String(recordFrom(conversation).chatId) : undefined;
}

export function noteTold(event: PendingSocketEvent): void {
  const erased = erasedBy(event);
  if (erased) heard.set(event.id, { account: event.eventFor, erased, at: momentOfArrival() });
}

export function noteWipeElsewhere(account: string, moment: number): void {
  wipedElsewhere.set(account, moment);
}

/** Whether the chat has been erased here, of which what came at `moment` can't have known. */
export async function wasErasedUntold(
  chatId: string,
  account: string,
  moment: number,
): Promise<boolean> {
  if ((wipedElsewhere.get(account) ?? 0) > moment) return true;
  const waiting = await dbService.getPendingSocketEvents(account);
  const untold = [
    // An event that the server has heard of is stored a moment longer.
    ...waiting.filter(({ id }) => !heard.has(id)).map(erasedBy),
    ...[...heard.values()]
      .filter((event) => event.account === account && event.at > moment)
      .map(({ erased }) => erased),
  ];
  return untold.some((erased) => erased === ALL_CHATS || erased === chatId);
}
