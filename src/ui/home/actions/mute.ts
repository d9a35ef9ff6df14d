/*
 * Mutes and unmutes a chat by asking the server first. A toggle looks at the cached chat: a muted
 * one is sent zero minutes at once, any other waits for the person to choose a duration. Both ways
 * meet in one function that emits the event and, from the callback for the reply, stores the mute
 * under the account that was current at the time of the tap.
 */
import { requireCurrentUser } from "@/core/account";
import { showMessage } from "@/core/alerts";
import { isSocketConnected } from "@/core/state/socket";
import { translateText } from "@/core/texts";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { isMuteOn } from "@/messaging/chats/muted";
import { storeMute } from "@/messaging/chats/settings";
import { socketService } from "@/transport";
import { attempt } from "@/ui/kit/attempt";
import { EConvoType, EScoketEvents } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { isAccepted, isOverruled } from "@/wire/socket/replies";
import { choose } from "./choose";

export const EMuteMinutes = {
  FOR_EIGHT_HOUR: 480,
  FOR_ONE_DAY: 1440,
  FOR_ONE_WEEK: 10_080,
  /** Ten years. */
  ALWAYS: 5_256_000,
} as const;

const DURATIONS = ["FOR_EIGHT_HOUR", "FOR_ONE_DAY", "FOR_ONE_WEEK", "ALWAYS"] as const;

export function isMuted(chatId: string): boolean {
  const chat = dbService.getCachedConversationById(chatId);
  // A chat that isn't in the cache counts as not muted, so a toggle asks for a duration.
  return chat !== null && isMuteOn(chat);
}

/**
 * Zero minutes unmute. It is the server that holds notifications back, so the chat changes only
 * once that has answered, however long the connection takes to return.
 */
export function muteFor(chatId: string, minutes: number): void {
  const account = requireCurrentUser();
  const type = minutes ? EConvoType.MUTE : EConvoType.UNMUTE;
  // The one time goes to the server and, as text, into storage, so both know the choice by the
  // same moment.
  const event = { type, chatId, muteFor: minutes, chosenAt: getUniqueMessageTime() };
  socketService.emitSocketEvent(EScoketEvents.convoConfig, event, (reply) =>
    attempt("Changing a mute", async () => {
      // Tested first, so that an overruled change ends quietly with nothing stored; a reply that
      // is otherwise not accepted throws.
      if (isOverruled(reply)) return;
      if (!isAccepted(reply)) throw new ExpectedError("The server refused to change the mute");
      await storeMute(chatId, minutes, { chosenAt: String(event.chosenAt), account });
    }),
  );
  if (!isSocketConnected()) showMessage(translateText("CHANGES_WHEN_ONLINE"), "neutral");
}

/** Unmutes a muted chat; for any other it asks how long. */
export async function toggleMute(chatId: string): Promise<void> {
  if (isMuted(chatId)) return muteFor(chatId, 0);
  const duration = await choose(DURATIONS, { title: translateText("MUTE") });
  // Without a choice nothing is sent.
  if (duration) muteFor(chatId, EMuteMinutes[duration]);
}
