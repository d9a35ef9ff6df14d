import { useRef, useState } from "react";
import { finishLogin, resolveSyncRoute } from "@/account/login/flow/finishLogin";
import { alertFailure } from "@/api/tellFailure";
import { armBackupScheduler } from "@/backup/settings";
import { RestoreOfferStore } from "@/backup/state/offerStore";
import { currentUserNumber } from "@/core/account";
import { delay } from "@/core/async/deadline";
import { EListners } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { subscribeTo } from "@/core/events";
import { Screens } from "@/core/navigation";
import { isSocketConnected } from "@/core/state/socket";
import { translateText } from "@/core/texts";
import { connectLoginSocket, connectSwitchSocket } from "@/services/session/connect";

/** How the sign-in goes on once the offer is answered. Over the running app nothing waits for that. */
export interface Onward {
  /** The kind of sign-in whose connection waits for the answer. */
  resume?: "login" | "switch";
}

const CONTACTS_ARRIVE_WITHIN_MS = 5000;

/** Call it before connecting. The restored chats show bare numbers until their people have come. */
function contactsArrive(): Promise<void> {
  return new Promise((resolve) => {
    const stop = subscribeTo(EListners.syncLoadingStep, ({ type }) => {
      if (type !== "contacts") return;
      stop();
      resolve();
    });
  });
}

async function finish({ resume }: Onward): Promise<void> {
  const user = { userNumber: currentUserNumber() };
  if (resume === "login") {
    const contacts = contactsArrive();
    const { hasConversations } = await connectLoginSocket(user);
    const routeName = resolveSyncRoute(hasConversations);
    // The other route waits for the contacts by itself.
    if (routeName === Screens.messages && isSocketConnected()) {
      await Promise.race([contacts, delay(CONTACTS_ARRIVE_WITHIN_MS)]);
    }
    await finishLogin(user.userNumber, routeName);
  } else if (resume === "switch") {
    inBackground("Connecting", connectSwitchSocket(user));
    await finishLogin(user.userNumber, Screens.messages);
  }
}

/** Answers the offer, once, and goes on. A sign-in that can't be finished asks again. */
export function useOnward(onward: Onward, onAnswered = () => {}) {
  const isDecided = useRef(false);
  const [isGoingOn, setIsGoingOn] = useState(false);

  async function leave(answer: () => void): Promise<void> {
    if (isDecided.current) return;
    isDecided.current = true;
    setIsGoingOn(true);
    const offer = RestoreOfferStore.getPending();
    answer();
    armBackupScheduler();
    try {
      await finish(onward);
      onAnswered();
    } catch (error) {
      isDecided.current = false;
      setIsGoingOn(false);
      if (offer) RestoreOfferStore.remember(offer);
      const title = translateText("RESTORE_BACKUP");
      const text = translateText("SOMETHING_WENT_WRONG");
      alertFailure("Finishing the sign-in after a restore", error, text, { title });
    }
  }

  return {
    goOn: () => leave(RestoreOfferStore.forget),
    /** The account is used without its old chats. Its backup stays, and so does the offer. */
    putOff: () => leave(RestoreOfferStore.putOff),
    isGoingOn,
  };
}
