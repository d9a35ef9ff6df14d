/** How the lock's don't-ask switch stands for the account: on, until its owner turns it off. */
import { currentUserNumber } from "@/core/account";
import { prefs } from "@/core/prefs";

const ownChoice = () => prefs.DONT_ASK_PIN.of(currentUserNumber());

/** Earlier releases kept one choice for all accounts on the phone. */
export const getDontAskChoice = (): boolean =>
  ownChoice().isStored() ? ownChoice().get() : prefs.isPinDisabledByMe.get();

/** Only for whoever has typed the account's PIN, or turns it off: it leaves the phone open behind the next PIN. */
export const setDontAskChoice = (isOn: boolean): void => ownChoice().set(isOn);
