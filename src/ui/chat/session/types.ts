import type { EMsgTypes } from "@/wire/enums";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import type { ChatStore } from "./store";

/** What the screens that add, rename or show the partner hand back. */
export interface ContactResult {
  status: string;
  data?: unknown;
}

/** One open chat: its state, and all that its parts can ask of it. */
export interface ChatSession extends ChatStore {
  /** Reads the held messages, the chat's row and the partner again. Never rejects. */
  reload(): Promise<void>;
  /** The page is read at once, and put in front of the others once `whenReady` has resolved. */
  loadOlder(whenReady?: () => Promise<unknown>): Promise<void>;
  loadNewer(): Promise<void>;
  /** Lets go of messages that lie far before this one. */
  forgetBefore(created: string): Promise<void>;
  /** Scrolls to a message, however far back, and flashes it. False if the chat doesn't hold it. */
  jumpTo(created: string): Promise<boolean>;
  jumpToNewest(): Promise<void>;

  /**
   * Sends a text, or a card as its JSON text, with the pending reply and the chat's timer. False
   * when nothing was stored: the person has been told why, and the composer keeps the text.
   */
  send(text: string, type?: EMsgTypes): Promise<boolean>;
  /** Saves and sends the new text of the message being edited, and ends the editing. */
  submitEdit(text: string): Promise<boolean>;
  /** Sends a failed message again, under a new time. Resolves when the attempt is over. */
  resend(message: MessageRecord): Promise<void>;
  sendPendingContact(): Promise<boolean>;

  /** Null ends the reply. */
  reply(message: MessageRecord | null): void;
  /** Null ends the editing. */
  edit(message: MessageRecord | null): void;
  /** Starts selection mode if need be. */
  toggleSelected(message: MessageRecord): void;
  endSelection(): void;
  openSearch(): void;
  closeSearch(): void;
  /** The timer that the user picked. Telling the partner is the picker's job. */
  setBubbleDuration(seconds: number): void;

  setOtherUser(record: FriendProfile): void;
  addToFriends(): void;
  handleAddYarvoNumberCallback(result: ContactResult): void;
  /** Asks first. */
  blockContact(thenLeave?: boolean): Promise<void>;
  notASpam(): Promise<void>;
  /** Ends editing, selection or search if one is on; else leaves the chat. */
  goBack(): void;
  leave(): void;
}
