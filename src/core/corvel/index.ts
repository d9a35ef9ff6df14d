import { clearConversations, deleteSingleChat } from "./chatDeletion";
import { clear, get, init, merge, set } from "./current";

export * from "./backupFields";
export { begunWith, newsIn, ownRecord, ownSettings, useOwnRecord } from "./current";
export { type Answers, type Corvel, type PinLength, pinLengthFrom } from "./record";

/** The signed-in account's own record: read at once, changed through `set`. */
export const corvelService = { get, set, merge, init, clear, clearConversations, deleteSingleChat };
