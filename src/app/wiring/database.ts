/*
 * Puts the database service behind both the record ports and the core ports, and then starts
 * following chats with badges.
 */
import { provideCorePorts, provideRecordPorts } from "@/core/corePorts";
import { dbService } from "@/db";
import { followChatsWithBadges } from "@/services/device/badge";

export function wireDatabase(): void {
  provideRecordPorts({ records: dbService });
  provideCorePorts({ db: dbService });
  followChatsWithBadges();
}
