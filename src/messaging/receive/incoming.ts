import type { FriendRecord } from "@/wire/records/friend";
import type { WireMessage } from "@/wire/socket/chatConfig";

/** How a message came: while connected, as a request from a stranger, or after waiting on the server. */
export type Road = "live" | "request" | "batch";

/** A message that is known to come from a member of the one-to-one chat that it names. */
export interface Incoming {
  /** Its `user` is the author and its `conversationId` is `chatId`; `content` is still unchecked. */
  readonly message: WireMessage;
  readonly chatId: string;
  /** The other member of the chat, also on an own copy; oneself in the note to self. */
  readonly friend: FriendRecord;
  /** The account that was signed in when it arrived. */
  readonly account: string;
  /** Written by this account on another of its devices. */
  readonly isOwnCopy: boolean;
  readonly road: Road;
}

/** "done" lets the server's copy go. With "keep" it comes again after the next connection. */
export type Outcome = "done" | "keep";

/**
 * Resolves once what it changed is stored. What can never be used is "done"; a rejection is logged
 * and counts as "keep". Any message may come twice.
 */
export type MessageHandler = (incoming: Incoming) => Promise<Outcome>;
