/*
 * Gives an end-to-end test handles inside the running app: it sends the app to a screen for a
 * given partner, or changes its shared state directly, with no tapping.
 */
import { currentUserNumber } from "@/core/account";
import { globalState } from "@/core/globalState";
import { navigationEmit } from "@/core/navigation";
import { createChatID } from "@/wire/chatId";

export { liveTracks, watchTracks } from "./openTracks";
export { storedFiles } from "./pictures.probe";

export function openFilterChoice(partner: string): void {
  const params = { chatId: createChatID(currentUserNumber(), partner) };
  navigationEmit({ type: "push", routeName: "VoiceFilter", params });
}

/** Shorter than any that the picker has. */
export function offerTimer(seconds: number): void {
  // Changes the shared array in place, behind its first option, so a second call adds a second
  // entry.
  globalState.bubbleTimerOptions.splice(1, 0, { text: `${seconds} seconds`, value: seconds });
}
