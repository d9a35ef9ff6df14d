/*
 * Runs a timer that refreshes the message counts of the other remembered accounts and backs up the
 * database. Its handle lives in `globalState`, so that each start can stop the timer before it and
 * two never run side by side.
 */
import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { device } from "@/device";
import { EScoketEvents } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import { askServer } from "../outgoing/emit";
import { transportPorts as ports } from "../ports";

const HEARTBEAT_MS = 120_000;

/** Asks how many messages wait for the other accounts that this device remembers. */
export async function getMessageCount(): Promise<void> {
  const me = currentUserNumber();
  const remembered = (await dbService.getRememberdAccounts()).map(({ userNumber }) => userNumber);
  // Repeated numbers and the signed-in account drop out. If nobody is left, the server isn't
  // asked.
  const userNumbers = [...new Set(remembered)].filter((number) => number !== me);
  if (userNumbers.length === 0) return;
  const reply = await askServer(EScoketEvents.GET_REMEMBERED_MESSGES_COUNT, { userNumbers });
  await ports.processRememberedAccountCount(reply);
  if (recordFrom(reply).isErasureOrdered) ports.followOrders();
}

const refreshCounts = () => inBackground("Counting other accounts' messages", getMessageCount());

export function stopHeartbeat(): void {
  if (globalState.heartBeatInterval) clearInterval(globalState.heartBeatInterval);
  globalState.heartBeatInterval = null;
}

/** Starts the heartbeat anew: it keeps the other accounts' counts current, and the database's copy fresh. */
export function socketInitProcess(): void {
  stopHeartbeat();
  // The first count goes out at once, while the first backup waits for a beat.
  refreshCounts();
  globalState.heartBeatInterval = setInterval(() => {
    // The timer itself goes on in the background, so work resumes with the next beat, at most two
    // minutes after the return.
    if (device.appState.current() === "background") return;
    refreshCounts();
    dbService.backupDatabase();
  }, HEARTBEAT_MS);
}
