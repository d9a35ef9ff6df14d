/*
 * Tells whether an account has messages stored on this phone, by counting them in the database.
 */
import { dbService } from "@/db";
import { backupAccount } from "../account";

export const countLocalMessages = (account?: string): Promise<number> =>
  dbService.getTotalMessages(backupAccount(account));

export const isLocalHistoryEmpty = async (account: string): Promise<boolean> =>
  (await countLocalMessages(account)) === 0;
