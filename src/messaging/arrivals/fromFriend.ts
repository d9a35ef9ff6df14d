import type { FriendRecord } from "@/wire/records/friend";
import type { Incoming, MessageHandler } from "./incoming";

/** A message in a one-to-one chat. */
export interface FromFriend extends Incoming {
  /** The other member of the chat, even for an own copy; in the note to self, the account itself. */
  readonly friend: FriendRecord;
  /** The friend as the server knows him now. The messages that came together share one request. */
  refetchFriend(): Promise<FriendRecord>;
  /** For a key that the friend has had, if only for a while: it opens what comes after this message. */
  tryKey(secretKey: string): Promise<void>;
}

export type PairHandler = MessageHandler<FromFriend>;
