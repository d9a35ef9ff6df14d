import { deleteSingleChat } from "./chatDeletion";
import { clear, get, init, merge, set } from "./current";
import { clearConversations } from "./uncalled";

export { type PinLength, pinLengthFrom } from "../helpers/pinLength";
export * from "./backupFields";
export {
  begunWith,
  newsIn,
  onAccountLeft,
  ownRecord,
  ownSettings,
  useOwnRecord,
} from "./current";
export type { Answers, Corvel } from "./record";

/** The signed-in account's own record: read at once, changed through `set`. */
export const corvelService = { get, set, merge, init, clear, clearConversations, deleteSingleChat };
