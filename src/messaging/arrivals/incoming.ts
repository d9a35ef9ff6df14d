/** What the intake knows of a message, whatever kind of chat it is for. */
import type { MessageDraft } from "@/wire/records/message";
import type { WireMessage } from "@/wire/socket/chatConfig";

/** How a message came: while connected, as a request from a stranger, or after waiting on the server. */
export type Road = "live" | "request" | "batch";

/** A message whose author is known to have a say in its chat. */
export interface Arrival {
  /** Its `user` is the author and its times are bounded; `content` is still unchecked. */
  readonly message: WireMessage;
  readonly chatId: string;
  /** The account that was signed in when the message arrived. */
  readonly account: string;
  /** Written by this account on another of its devices. */
  readonly isOwnCopy: boolean;
}

export interface Incoming extends Arrival {
  readonly source: Source;
  readonly road: Road;
}

export interface Decrypted {
  text: string;
  /** The key that fitted. */
  key: string;
}

/** All that differs between kinds of chat. One serves the messages of a chat that came together. */
export interface Source {
  /** Nothing for a type that has no place in this kind of chat. */
  ruleFor(type: string): Rule | undefined;
  /** Null when no key fits. Rejects when one may be had another time. */
  decrypt(message: WireMessage): Promise<Decrypted | null>;
  /** Lets the server drop this device's copy. */
  acknowledge(message: WireMessage): void;
  /** Called after messages from another of the account's devices were first stored. */
  noteOwnCopies?(copies: readonly WireMessage[]): Promise<void>;
  /** Tells the authors that these messages are on this phone, or were until it erased them. */
  reportDelivered(messages: readonly WireMessage[]): void;
  reportUnreadable(message: WireMessage): void;
  showBanner(message: MessageDraft): void;
}

/** With "done" the server deletes its copy. With "keep" the message comes again after the next connection. */
export type Outcome = "done" | "keep";

/**
 * Resolves once the handler's changes are stored. A message that can never be used is "done"; a
 * rejection is logged and counts as "keep". Any message may come twice.
 */
export type MessageHandler<Given = Incoming> = (incoming: Given) => Promise<Outcome>;

export type Decoded =
  | MessageDraft
  | "unreadable"
  /** The message is here, or was erased here. */
  | "known"
  /** Stored, but its file hasn't been fetched: the server is to keep it until then. */
  | "awaitingDownload";

/** Stores nothing of the message. Rejects when it may succeed another time. */
export type Decoder<Given = Incoming> = (incoming: Given) => Promise<Decoded>;

export interface ContentRule<Given = Incoming> {
  decode: Decoder<Given>;
  /** Called after a message from somebody else was first stored. */
  afterStoring?: (incoming: Given) => Promise<void>;
  /** Called after a message from another of the account's devices was first stored. */
  afterStoringOwnCopy?: (incoming: Given) => Promise<void>;
}

export interface ControlRule<Given = Incoming> {
  handle: MessageHandler<Given>;
  /** The account's other devices may send it too, though its type isn't one of `isCopiedToOwnDevices`. */
  takesOwnCopy?: true;
  /** The message leaves a row under its id, by which a second copy is known. */
  leavesRow?: true;
  /** The message leaves no row, and would do harm a second time, so a marker is kept for it. */
  actsOnce?: true;
  /** The message takes others away, also those that have yet to come, so it needn't wait behind them. */
  erases?: true;
}

/** Content is decoded and stored; anything else is acted on. */
export type Rule<Given = Incoming> = ContentRule<Given> | ControlRule<Given>;
