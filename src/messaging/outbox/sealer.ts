/** The outbox's step that turns a message into an event, in the way of its kind of chat. */
import type { EnvelopeOptions, OutgoingMessage } from "./envelope";

export interface Route {
  account: string;
  chatId: string;
}

export interface SealOptions extends EnvelopeOptions {
  /** Its author sends it again, which a group's envelope says. */
  isResend?: boolean;
  /** For a reaction in a group: the author of the message, unless that is the account. */
  reactedTo?: string;
  /** In a group: only these members get the message. */
  onlyTo?: readonly string[];
}

export interface Sealed {
  eventName: string;
  envelope: object;
  /** Further changes to store when the server has the message. They share the commit of the sent mark. */
  onSent?(): Promise<unknown>;
}

/** The readers of a chat, with their present keys. */
export interface Recipient {
  /** In a pair: the friend's. */
  publicKey?: string;
  /** The key under which the message's files are uploaded. */
  fileKey(message: OutgoingMessage): Promise<string>;
  /** Rejects when it can't be encrypted, and then nothing leaves. */
  seal(message: OutgoingMessage, options: SealOptions): Promise<Sealed>;
}

export interface Sealer {
  /** From what the phone holds, without a question or a change. Null when `reach` has work to do. */
  atHand(route: Route): Promise<Recipient | null>;
  /** Does what must come before a message of this type. A `MessageRefusedError` forbids it. */
  reach(route: Route, type: string): Promise<Recipient>;
}
