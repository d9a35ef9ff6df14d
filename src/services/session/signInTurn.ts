import { createKeyedQueue } from "@/core/async/serial";

const inTurn = createKeyedQueue();

/**
 * For whatever makes an account the current one. Of two at once, one might end with its name beside the other's
 * record and token, and the PIN of the one would open the chats of the other.
 */
export const inSignInTurn = <Result>(open: () => Promise<Result>): Promise<Result> =>
  inTurn("sign-in", open);
