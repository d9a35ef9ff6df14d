import { clearConversations, deleteSingleChat } from "./chatDeletion";
import { clear, get, init, set } from "./current";

export * from "./backupFields";
export type { Corvel } from "./record";

/** The signed-in account's own record: read at once, changed through `set`. */
export const corvelService = { get, set, init, clear, clearConversations, deleteSingleChat };
