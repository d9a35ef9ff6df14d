/** What a chat session offers its parts, and what each kind of chat has to bring. */
import type { RecordStore } from "@/core/createStore";
import type { ErasedSince } from "@/core/erasedSince";
import type { BackSource } from "@/device";
import type { MediaToSend } from "@/messaging/media/send";
import type { EMsgTypes } from "@/wire/enums";
import type { Amended } from "@/wire/messageTypes";
import type { MessageMetaData, MessageRecord } from "@/wire/records/message";
import type { ReactionKey } from "@/wire/records/reactions";
import type { ChatState } from "./state";

export type ChatStore<State extends ChatState = ChatState> = RecordStore<State>;

/** What stands at the foot of the chat. For `closed` the kind's screen says why. */
export type FooterFace = "composer" | "contactCard" | "selection" | "closed";

/** Is told the `created` of a message right before that is stored. */
type OnStoring = (created: string) => void;

/** A text or a card, as the session has put it together. */
export interface Written {
  text: string;
  type: EMsgTypes;
  /** The message's id, under which the list shows it already. */
  created: string;
  metaData: MessageMetaData;
  /** Seconds; 0 keeps it. */
  disappearsAfter: number;
  onStoring?: OnStoring | undefined;
  isErased: ErasedSince;
}

/** A picture, a recording or a document, with what was chosen for it. */
export type Attached = Omit<MediaToSend, "chatId">;

type Messages = readonly MessageRecord[];

/** What can be done to messages that are there. `erasure` takes them from everybody. */
export type Change = Amended | "answer" | "erasure";

/** When a kind of chat takes each change. */
export type ChangeRules<State extends ChatState> = Readonly<
  Record<Change, (state: State, messages: Messages) => boolean>
>;

export interface WritingPurpose {
  /** To edit or send again. */
  isAmending: boolean;
  /** A preview hides the footer, which would say why nothing may be written. */
  isCovered: boolean;
}

/**
 * All in which a pair's chat and a group's differ, short of looks. An operation stores its change
 * and tells the others. It rejects when nothing was stored, and the session tells the person.
 */
export interface ChatKind<State extends ChatState = ChatState> {
  footerFace(state: State): FooterFace;
  /** Says why not, unless the screen shows it already. */
  mayWrite(state: State, purpose: WritingPurpose): boolean;
  /** Whether this may be offered now, and done. */
  takesChange(state: State, change: Change, messages: Messages): boolean;
  blocksCapture(state: State): boolean;

  /** Like `sendMedia`, resolves with what was stored, long before that has arrived. */
  send(session: ChatSession<State>, written: Written): Promise<MessageRecord>;
  /** All in one commit: the first of them at least, and as many more as the chat takes. */
  sendMedia(session: ChatSession<State>, media: readonly Attached[]): Promise<MessageRecord[]>;
  /** The message is back in the queue already. Resolves when the attempt is over. */
  sendAgain(state: State, message: MessageRecord): Promise<void>;
  edit(state: State, stored: MessageRecord, text: string): Promise<void>;
  eraseForMe(state: State, messages: Messages): Promise<void>;
  eraseForEveryone(state: State, messages: Messages): Promise<void>;
  /** Without `key` my reaction is taken back. */
  react(state: State, message: MessageRecord, key: ReactionKey | undefined): Promise<void>;
  changeTimer(state: State, seconds: number): Promise<void>;

  /** Reads the chat's row and its peer again, while the messages are being `renewed`. */
  readDetails(store: ChatStore<State>, renewed: Promise<void>): Promise<void>;
  /**
   * What this kind of chat follows while it is open, and while it is in front. The results end
   * that.
   */
  whileOpen(session: ChatSession<State>): () => void;
  whileInFront(session: ChatSession<State>): () => void;
}

/** One open chat: its state, and all that its parts can ask of it. */
export interface ChatSession<State extends ChatState = ChatState> extends ChatStore<State> {
  readonly kind: ChatKind<State>;
  /** Reads the held messages, the chat's row and the peer again. Never rejects. */
  reload(): Promise<void>;
  /** Lets go of newer ones that lie far from the message at which the person reads. Without it, he is at the end. */
  loadOlder(reading?: string): Promise<void>;
  loadNewer(): Promise<void>;
  /** Lets go of messages that lie far before this one. */
  forgetBefore(created: string): Promise<void>;
  /** Scrolls to a message, however far back, and flashes it. False if the chat doesn't hold it. */
  jumpTo(created: string): Promise<boolean>;
  jumpToOldest(): Promise<void>;
  jumpToNewest(): Promise<void>;

  /**
   * Sends a text, or a card as its JSON text, with the pending reply and the chat's timer. False
   * when nothing was stored: the person has been told why, and the composer keeps the text.
   */
  send(text: string, type?: EMsgTypes, onStoring?: OnStoring): Promise<boolean>;
  /**
   * Saves and sends the new text of the message being edited, and ends the editing, unless more has been written by then
   * (`isWhole`).
   */
  submitEdit(text: string, isWhole?: () => boolean): Promise<boolean>;
  /** Sends a failed message again, under a new time. Resolves when the attempt is over. */
  resend(message: MessageRecord): Promise<void>;
  sendPendingContact(): Promise<boolean>;

  /** Null ends the reply. */
  reply(message: MessageRecord | null): void;
  /** For an answer that was begun before. The list stays as it is, and the field without the caret. */
  resumeReply(message: MessageRecord): void;
  /** Whether its author may change its words now. */
  takesEdit(message: MessageRecord): boolean;
  /** Null ends the editing. */
  edit(message: MessageRecord | null): void;
  /** Starts selection mode if need be. */
  toggleSelected(message: MessageRecord): void;
  endSelection(): void;
  openSearch(): void;
  closeSearch(): void;
  /** The timer that the user picked. Telling the others is the picker's job. */
  setBubbleDuration(seconds: number): void;

  /** A step back leads to the tabs, and there to the chat list if anything is unread. From a request it leads back to the requests. */
  leadsToChats: boolean;
  /** Ends editing, selection or search if one is on, by Escape also a reply; else leaves the chat. */
  goBack(source?: BackSource): void;
  leave(): void;
}
