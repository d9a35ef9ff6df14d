import { currentUserNumber } from "@/core/account";
import { followPin } from "@/core/changedPin";
import { writeLogToFile } from "@/core/debugLog";
import { setClock } from "@/core/time/serverClock";
import { dbService } from "@/db";
import { transportPorts as ports } from "../ports";
import { processConversations } from "./conversations";
import { socketInitProcess } from "./heartbeat";
import type { CompleteInit } from "./heldEntries";
import { start } from "./start";

/** With more chats than this, a sign-in shows how far their sync is. */
const FEW_CHATS = 5;

/** Starts all that follows a connection, and says whether the account has more than a few chats. */
export function startOnlineState({ data }: CompleteInit, openedAt: number): boolean {
  writeLogToFile("Data received from server");
  setClock(data.timestamp, openedAt);
  // Before anything else is stored or sent: by the next connection their time may have come.
  start("Mending stamps", () => dbService.mendStampsAhead(currentUserNumber()));
  start("Mending stamps", () => dbService.mendStampsBehind());
  // Ahead of what waits to be sent.
  followPin(data.newPin);

  const chats = [...(data.conversations ?? []), ...(data.groups ?? [])];
  socketInitProcess();
  start("Downloading announcements", () => ports.downloadPendingMarketingMessages());
  // Not sooner: a phone that has lost the account is told so in place of `INIT`.
  start("Following the server's settings", () => ports.followConnection(openedAt));
  const friends = ports.syncFriendOnSocketInit();
  start("Resetting downloads", () => dbService.getNotDownloadedMediaMessages());
  const { named } = data;
  const others = named?.map(({ chatId }) => chatId);
  start("Merging conversations", () => processConversations(chats, friends, others));
  if (named) {
    start("Asking for the other chats", () => ports.followNamedChats(named));
  }
  start("Telling the server what it has forgotten", () => ports.repeatForgotten(data.absences));
  return chats.length > FEW_CHATS;
}
