import { createKeyedQueue } from "@/core/async/serial";

/**
 * An account's records lie partly in rows and partly in the credential store, so an operation takes
 * several steps. Those of one account run one after the other, in the order of their calls.
 */
export const inTurn = createKeyedQueue();
