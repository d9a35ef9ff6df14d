/** The first connection after a sign-in or a switch of accounts. */
import { currentUserNumber } from "@/core/account";
import { endOutsideDecoy } from "@/core/appLock";
import { withDeadline } from "@/core/async/deadline";
import type { Corvel } from "@/core/corvel";
import { ownRecord } from "@/core/corvel";
import { inBackground, tolerate } from "@/core/debugLog";
import { isSocketConnected, socketState } from "@/core/state/socket";
import { dbService } from "@/db";
import { emitUserDetail } from "@/messaging/friends/ownDetails";
import { InitSocket } from "@/transport";
import { finishReversePin } from "../security/reversePin";
import { getDailyMessages, initAppMetaData } from "../server/settings";
import { tellFriendsWhatIsOwed } from "./announce";
import { getCallLogsAndStoreToDb } from "./callHistory";

const CONNECT_WAIT_MS = 15_000;
/** Lets the friends that come with the connection be stored first. */
const PRIVACY_BROADCAST_DELAY_MS = 1000;

type SignedIn = Pick<Corvel, "userNumber">;

/** The socket goes on trying by itself. Also ends when the account is left. */
function laterConnection(account: string): Promise<false> {
  return new Promise((resolve) => {
    function check(): void {
      if (!isSocketConnected() && currentUserNumber() === account) return;
      for (const stop of subscriptions) stop();
      resolve(false);
    }
    const subscriptions = [socketState.subscribe(check), ownRecord.subscribe(check)];
  });
}

/**
 * Resolves with whether the account has more than a few chats, or with false when the connection
 * takes too long. `load` runs at the first connection of this account, however late that comes.
 */
async function connectThen(account: string, load: () => void): Promise<boolean> {
  if (!currentUserNumber()) return false;
  const connected = InitSocket()
    .catch(() => laterConnection(account))
    .then((hasConversations) => {
      if (currentUserNumber() !== account) return false;
      inBackground("Loading the call history", getCallLogsAndStoreToDb());
      inBackground("Finishing a reverse PIN", finishReversePin());
      load();
      return hasConversations;
    });
  const inTime = withDeadline(connected, CONNECT_WAIT_MS, "The first connection");
  // What follows leads to the chat list, whatever is open by then.
  return endOutsideDecoy(tolerate("Connecting after the sign-in", inTime, false));
}

export async function connectLoginSocket(user: SignedIn): Promise<{ hasConversations: boolean }> {
  const account = user.userNumber ?? "";
  const hasConversations = await connectThen(account, () => {
    inBackground("Loading the app's settings", initAppMetaData());
    setTimeout(() => {
      if (currentUserNumber() !== account) return;
      inBackground("Telling friends of the sign-in", emitUserDetail({ updatedBy: "loginQuon" }));
    }, PRIVACY_BROADCAST_DELAY_MS);
  });
  return { hasConversations };
}

export async function connectSwitchSocket(user: SignedIn): Promise<void> {
  await connectThen(user.userNumber ?? "", () => {
    inBackground("Loading the contacts", dbService.getAndDispatchContacts());
    inBackground("Loading the server's settings", getDailyMessages());
    inBackground("Telling friends what they missed", tellFriendsWhatIsOwed());
  });
}
