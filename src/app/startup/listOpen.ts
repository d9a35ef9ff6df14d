import { Screens } from "@/core/navigation";
import { rootStack } from "@/ui/shell/navigation/navigator";

/** Whether the chat list is there, be it behind the lock. */
export const isListOpen = () => rootStack.get().some(({ name }) => name === Screens.messages);

/** Nothing of the account is on the screen yet, nor behind its lock. */
export const isStartInFront = () => rootStack.get().at(-1)?.name === Screens.intializing;
