import { useRef } from "react";
import { finishLogin, resolveSyncRoute } from "@/account/login/flow/finishLogin";
import { alertFailure } from "@/api/tellFailure";
import { RestoreOfferStore } from "@/backup/login/offerStore";
import { armBackupScheduler } from "@/backup/settings";
import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { connectLoginSocket, connectSwitchSocket } from "@/services/session/connect";

/** How the sign-in goes on once the offer is answered. Over the running app nothing waits for that. */
export interface Onward {
  /** The kind of sign-in whose connection waits for the answer. */
  resume?: "login" | "switch";
}

async function finish({ resume }: Onward): Promise<void> {
  const user = { userNumber: currentUserNumber() };
  if (resume === "login") {
    const { hasConversations } = await connectLoginSocket(user);
    await finishLogin(resolveSyncRoute(hasConversations));
  } else if (resume === "switch") {
    inBackground("Connecting", connectSwitchSocket(user));
    await finishLogin(Screens.messages);
  }
}

/** Answers the offer, once, and goes on. A sign-in that can't be finished asks again. */
export function useOnward(onward: Onward): () => Promise<void> {
  const isDecided = useRef(false);
  return async () => {
    if (isDecided.current) return;
    isDecided.current = true;
    const offer = RestoreOfferStore.getPending();
    RestoreOfferStore.forget();
    armBackupScheduler();
    try {
      await finish(onward);
    } catch (error) {
      isDecided.current = false;
      if (offer) RestoreOfferStore.remember(offer);
      const title = translateText("RESTORE_BACKUP");
      const text = translateText("SOMETHING_WENT_WRONG");
      alertFailure("Finishing the sign-in after a restore", error, text, { title });
    }
  };
}
