import { ECallConfigEventAction } from "@/wire/enums";
import { APP_BUILD } from "@/wire/version";
import { EListners } from "./channels";
import { socketEmitter } from "./commands";
import { corePorts } from "./corePorts";
import { callEngine } from "./engines/calls";
import { emitLocalEvent } from "./events";
import { globalState } from "./globalState";
import { navigationEmit, Screens } from "./navigation";

// Small steps that several rooms take, each of which ends in a request to whoever is in charge.

/** Abandons an account switch and leads back to the account that it began from. */
export async function switchBackToPreviousAccount(): Promise<void> {
  const previous = globalState.isSwitchingFrom;
  if (!previous) return;
  const user = await corePorts.db.getRememberAccount(previous);
  if (!user || globalState.isSwitchingFrom !== previous) return;
  socketEmitter({ type: "disconnectSocket" });
  navigationEmit({
    type: "reset",
    routeName: Screens.initSelectionPage,
    params: { user, isFromSettings: true },
  });
  globalState.isSwitchingFrom = "";
}

/** Ends the running call if the person who was just blocked is in it. */
export function signoutOnBlockUser(userNumber: string): void {
  if (!callEngine.ifLoaded()?.getCurrentCallData()?.friendID.includes(userNumber)) return;
  emitLocalEvent(EListners.callListners, { action: ECallConfigEventAction.signOutDuringACall });
}

/** Shows the do-not-close notice while the account's keys are changed, then the chats. */
export function navigateToUpdateYarvoPage(): void {
  const callBack = () => {
    globalState.showedDoNotCloseModal = false;
    navigationEmit({ type: "reset", routeName: Screens.messages });
  };
  navigationEmit({
    type: "reset",
    routeName: Screens.DoNotCloseModal,
    params: { isCurveChangeProcess: true, callBack },
  });
}

export function showOptionalUpdate(): void {
  if (globalState.optionalCurrentStoreVersion <= Number(APP_BUILD)) return;
  globalState.optionalUpdateAvailable = true;
  emitLocalEvent(EListners.optionalUpdate);
}

/** There are no channels to open, so a channel link yields its key and nothing more. */
export function handleChannelLink(link: string): string {
  return link.slice(link.lastIndexOf("/") + 1);
}
