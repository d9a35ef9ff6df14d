/** Functions of higher floors that this floor calls. The app provides them at its start. */
import type { Corvel } from "./corvel/record";
import { createPorts } from "./ports";

export interface PendingWipe {
  created: string;
  type: string;
  /** The absolute path of the file. */
  content: string;
}

/** What keeps the signed-in account's record. The lock needs it ahead of all else. */
interface Records {
  getUserByYarvoNumber(userNumber: string): Promise<Corvel | null>;
  addUser(record: Corvel): Promise<unknown>;
  noteNewerPin(userNumber: string, newerPin: string | null): Promise<void>;
  clearVariables(): void;
  deleteDatabase(): Promise<void>;
}

/** The other members of `dbService` that this floor stands on. */
interface Database {
  deleteAllConversations(userNumber: string): Promise<unknown>;
  deleteConversationsbyId(chatId: string): Promise<unknown>;
  removeChatDetailsInPrefrences(chatId: string): void;
  removeChatCountInPreferences(chatId: string): void;
  removeLastMessageForChatInPreferences(chatId: string): void;
  getLogCount(): Promise<number>;

  addMediaUpdates(record: PendingWipe): Promise<unknown>;
  removeMediaUpdate(created: string): Promise<unknown>;
}

export const [recordPorts, provideRecordPorts] = createPorts<{ records: Records }>();

export const [corePorts, provideCorePorts] = createPorts<{ db: Database }>();
