import { currentUserNumber } from "@/core/account";
import { prefs } from "@/core/prefs";

/** A linked device keeps nothing, and needs the phone to come back. */
export const isLinkedHere = () => prefs.IS_LINKED_DEVICE.of(currentUserNumber()).get();
